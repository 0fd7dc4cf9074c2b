import { defineTexts } from '../../../kernel/texts'

// Apart from all else about new devices: these come with the list of cameras.
export const onboardingCardTexts = defineTexts({
  onboardActionContinue: 'Continue',
  onboardActionAdd: 'Finish setup',
  onboardActionResume: 'Try again',
  transferringData: 'Photos are moving here',
  importFailed: 'Not everything was moved',
  view: 'View',
  dismiss: 'Don’t show this again',
  movePlan: 'Move the old plan',
  placeIt: 'Set location',
  of: (action: string, device: string) => `${action}: ${device}`,
})
