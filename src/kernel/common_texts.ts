import { defineTexts } from './texts'

export const commonTexts = defineTexts({
  appName: 'Quarrow Cam',
  noInternetConnectionTitle: 'You’re offline',
  noInternetConnectionMessage: 'Check your connection, then try again.',
  noInternetConnectionError: 'You’re offline. Try again when you have a connection.',
  notSupportedInDemoModeError: 'This doesn’t work in the demo. Log in to use it.',
  unclearEndError: 'No answer came, so it may or may not have worked. Check before you try again.',
  lateUnclearEndError: (done: string) => `No clear answer came. Check whether this happened: ${done}`,
  lateFailedError: (done: string) => `Something went wrong. This didn’t happen: ${done}`,
  unclearOutageError: 'Something is wrong on our end. Check in a few minutes whether it worked.',
  somethingWentWrongError: 'Something went wrong. Try again.',
  deviceRefusals: {
    gone: (name = 'The device') => `${name} was removed, or isn’t shared with you anymore.`,
    notAllowed: (name = 'the device') => `The owner of ${name} doesn’t allow this anymore.`,
  },
  linkFailed: 'The link didn’t open. Try it again.',
  externalLinkFailed: 'Your phone didn’t open the link.',
  pageFailedTitle: 'This page didn’t open',
  actionTryAgain: 'Try again',
  actionClose: 'Close',
  actionCancel: 'Cancel',
  actionOk: 'OK',
  actionBack: 'Back',
  actionDone: 'Done',
  actionStopWaiting: 'Stop waiting',
  loading: 'Loading',
})
