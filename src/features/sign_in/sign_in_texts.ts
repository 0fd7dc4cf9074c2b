import { defineTexts } from '../../kernel/texts'

export const signInTexts = defineTexts({
  launchHint: 'See what your trail cameras saw',
  launchLogin: 'Log in',
  launchDemo: 'Look around first',

  loginEmail: 'E-mail',
  loginPassword: 'Password',
  loginRemember: 'Remember me',
  loginForgot: 'Forgot password?',
  showPassword: 'Show password',
  hidePassword: 'Hide password',
  loginInvalidData: 'E-mail or password isn’t right. Check both and try again.',
  loginLock: 'Too many tries. Your account is locked for a while; please try again later.',
  loginLockByAdmin: 'This account has been locked. Please contact support.',
  loginFail: 'Logging in didn’t work. Please try again in a moment.',
  loginNoAnswer: 'The cloud doesn’t answer. Please try again when your signal is better.',
  sessionEnded: 'You’ve been logged out. Please log in again.',

  loginForgotTitle: 'Forgot password',
  forgotPasswordEnterEmailMessage: 'Enter your e-mail address. We’ll send you a link to choose a new password.',
  actionResetPassword: 'Send link',
  actionDone: 'Done',
  forgotPasswordInvalidData: 'This e-mail address isn’t valid. Please check it.',
  forgotPasswordFail: 'The e-mail couldn’t be sent. Please try again in a moment.',
  forgotPasswordEmailHasSentMessage: {
    title: (email: string) => `If ${email} has an account, an e-mail is on its way from `,
    body: 'It may take a few minutes. Have a look into your spam folder, too.',
    endPart1: 'Nothing there? Write to ',
    endPart2: 'or call',
  },

  supportPopUpCallUsAction: 'Call us',
  supportHoursTitle: 'Hours',
  supportHoursMessage: 'Monday to Friday, 8 am to 5 pm (CT)',
  supportPopUpEmailUsAction: 'Write to us',
  help: 'Help',

  newAppVersionTitle: 'Time for an update',
  newAppVersionMessage: 'This version of the app no longer works with the cloud. Get the new one to go on.',
  newAppVersionAddress: 'No store opened? Get it here:',
  actionUpdate: 'Update',

  validatorNonEmpty: 'Please fill this in.',
  validatorEmail: 'This isn’t a complete e-mail address.',
})
