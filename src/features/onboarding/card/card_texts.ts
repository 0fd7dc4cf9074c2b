import { defineTexts } from '../../../kernel/texts'

// Separate from `onboardingTexts`, because these are loaded with the list of cameras.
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
