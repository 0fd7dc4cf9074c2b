import { defineTexts } from '../../kernel/texts'

export const signInTexts = defineTexts({
  launchHint: 'See what your trail cameras saw',
  launchLogin: 'Log in',
  launchDemo: 'Try the demo',

  loginEmail: 'Email',
  loginPassword: 'Password',
  loginRemember: 'Remember me',
  loginForgot: 'Forgot password?',
  showPassword: 'Show password',
  hidePassword: 'Hide password',
  loginInvalidData: 'Wrong email or password. Check both.',
  loginLock: 'Too many tries. Your account is locked for a while. Try again later.',
  loginLockByAdmin: 'This account has been locked. Contact support.',
  loginFail: 'Logging in didn’t work. Try again in a moment.',
  loginNoAnswer: 'The cloud doesn’t answer. Try again in a moment.',

  loginForgotTitle: 'Forgot password',
  forgotPasswordEnterEmailMessage: 'Enter your email address. We’ll send you a link to choose a new password.',
  actionResetPassword: 'Send link',
  actionDone: 'Done',
  forgotPasswordInvalidData: 'This email address isn’t valid. Check it.',
  forgotPasswordFail: 'The email wasn’t sent. Try again in a moment.',
  forgotPasswordSentLate: (email: string) => `An email for a new password is on its way to ${email}.`,
  forgotPasswordEmailHasSentMessage: {
    title: (email: string) => `If ${email} has an account, an email is on its way from `,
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

  validatorNonEmpty: 'Fill this in.',
  validatorEmail: 'This isn’t a complete email address.',
})
