import { defineTexts } from '../../kernel/texts'

export const helpTexts = defineTexts({
  supportMainTitle: 'Support',
  supportPhoneTitle: 'Call us',
  supportHoursTitle: 'Hours',
  supportEmail: 'Email us',
  supportHeatmapContact: 'Tell us what you think of the heat map',
  supportCustomerIdTitle: 'Customer',
  supportAccountIdTitle: 'Account number',
  supportApplicationInfoTitle: 'App version',
  debugShown: 'Debug info is shown',
  hide: 'Hide',
  downloadLogs: 'Share log files',
  supportBugReportError: 'There are no log files.',
  logsNotShared: 'This app can’t share files on your phone.',
  faqButton: 'Questions and answers',
  termsAndConditionsTitle: 'Terms',
  faqTitle: 'Questions and answers',
  faqFailed: 'The answers didn’t load',

  bugReport: {
    buttonTitle: 'Report a problem',
    buttonSubTitle: 'Tell us what went wrong in the app',
    formLabel: 'What went wrong?',
    formHintText: 'What did you do, and what happened?',
    warningMessage: 'We don’t answer reports. If you need help, call or email us.',
    disclaimerMessage:
      'Your report includes your name, email, account number, how many devices and plans you have, this phone’s model, and the app’s log.',
    send: 'Send',
    noInternetConnectionError: 'You’re offline. Send it when you have a connection.',
    unclearError: 'No answer came. Your report may have arrived already.',
    confirmedTitle: 'Thank you',
    confirmedSubTitle: 'Your report has arrived. It helps us make the app better.',
    discard: {
      title: 'Discard your report?',
      message: 'What you’ve written will be lost.',
      action: 'Discard',
    },
    stopSending: {
      title: 'Stop sending?',
      message: 'Your report may not have arrived yet.',
      decline: 'Keep sending',
      action: 'Stop',
    },
  },
})
