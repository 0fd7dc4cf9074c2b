import { defineTexts } from '../../../kernel/texts'

// Apart from all else about new devices: these come with the list of cameras.
export const onboardingCardTexts = defineTexts({
  onboardActionContinue: 'Go on',
  onboardActionAdd: 'Finish setup',
  onboardActionResume: 'Try again',
  transferringData: 'Photos are on their way',
  importFailed: 'Not everything came over',
  view: 'View',
  dismiss: 'Don’t show this again',
  movePlan: 'Move the old plan',
  placeIt: 'Place on the map',
  of: (action: string, device: string) => `${action}: ${device}`,
})
