import { defineTexts } from '../../../kernel/texts'

export const rateAppTexts = defineTexts({
  rateTitle: 'How do you like the app?',
  ratePositive: 'Rate the app',
  rateNegative: 'Send feedback',
  rateIgnore: 'Not now',

  sendFeedbackTitle: 'Send feedback',
  sendFeedbackHint: 'What should work better? What’s missing?',
  sendFeedbackEditTitle: 'Your feedback',
  sendFeedback: 'Send',
  sendFeedbackFail: 'Your feedback wasn’t sent. Try again.',
  sendFeedbackSuccess: 'Your feedback has arrived. Thank you.',
  discard: { title: 'Discard feedback?', message: 'What you’ve written will be lost.', action: 'Discard' },
})
