/*
 * Holds the wording of guided troubleshooting, where the keys of `status` match the values of
 * CheckItemStatus and the keys of `faces` match the rating values 1 to 5, because both are looked
 * up by value.
 */
import { defineTexts } from '../../../kernel/texts'

export const guidedTroubleshootingTexts = defineTexts({
  warning: 'Warning',
  done: 'I’ve done this, continue',
  checking: 'Checking for Errors…',
  checkingHint: 'This may take a few seconds. Please keep the app open.',
  status: { pending: 'Not checked yet', loading: 'Checking', done: 'Fine', failed: 'Failed' },
  errorFound: 'Error Found',
  isFixed: 'Did this fix your issue?',
  fixed: 'Yes, It’s Fixed',
  notFixed: 'No, I still have issues',
  rating: 'How would you rate your experience with our support?',
  faces: { 1: 'Very bad', 2: 'Bad', 3: 'Fair', 4: 'Good', 5: 'Very good' },
  continue: 'Continue Troubleshooting',
  exit: 'Exit',
})
