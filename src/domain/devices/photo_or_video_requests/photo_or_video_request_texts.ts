import { defineTexts } from '../../../kernel/texts'

export const photoOrVideoRequestTexts = defineTexts({
  arrived: (name: string, isVideo: boolean) => `${isVideo ? 'Video' : 'Photo'} from ${name} has arrived.`,
  camerasODTimeout: (name: string) => `${name} didn’t answer. It may have no signal. Try again later.`,
  camerasODLowBattery: (name: string) => `${name}’s battery is too low for this. Replace it first.`,

  camerasOnDemandNotSupportedError: (name: string) => `${name} can’t capture now. Try again after its next sync.`,
  unclear: (name: string) => `No answer came. ${name} may still send it.`,
  cardRefused: () => 'Your bank declined the card, and nothing was charged. Try another card.',
  camerasOnDemandError: (name: string) => `${name} didn’t get your request. Try again.`,
})
