import { defineTexts } from '../../kernel/texts'

export const onDemandTexts = defineTexts({
  arrived: (name: string, isVideo: boolean) => `${isVideo ? 'Video' : 'Photo'} from ${name} has arrived.`,
  camerasODTimeout: (name: string) => `${name} didn’t answer. It may have no signal. Try again later.`,
  camerasODLowBattery: (name: string) => `${name} has too little battery for this. Charge or replace it first.`,

  camerasOnDemandNotSupportedError: (name: string) => `${name} takes no requests now. Try again after its next sync.`,
  unclear: (name: string) => `No answer came. ${name} may have been asked all the same.`,
  camerasOnDemandError: (name: string) => `${name} wasn’t asked. Try again.`,
})
