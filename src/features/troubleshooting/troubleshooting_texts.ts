import { defineTexts } from '../../kernel/texts'

export const troubleshootingTexts = defineTexts({
  afterWizardDialogTitle: 'Your device',
  afterWizardDialogContent: 'Did that solve it?',
  afterWizardDialogAnswers: { yes: 'Yes', no: 'No' },
  afterWizardDialogTextFieldLabel: 'What’s still wrong?',
  afterWizardDialogTextFieldError: 'Use fewer than 100 characters.',
  actionSubmit: 'Send',
  afterWizardDialogSubmissionTitle: 'Thank you',
  afterWizardDialogSubmissionContent: 'Your answer helps us improve.',
})
