import { defineTexts } from '../../../kernel/texts'

// Separate from `onboardingTexts`, so that the list of cameras doesn't have to load all texts of the setup.
export const deviceCardSetupTexts = defineTexts({
  onboardActionContinue: 'Continue',
  onboardActionAdd: 'Finish setup',
  onboardActionResume: 'Try again',
  transferringData: 'Photos are moving here',
  importFailed: 'Not everything was moved',
  view: 'View',
  dismiss: 'Don’t show this again',
  movePlan: 'Move the old plan',
  placeIt: 'Set location',
  setupOf: (device: string) => `Setup of ${device}`,
  of: (action: string, device: string) => `${action}: ${device}`,
})
