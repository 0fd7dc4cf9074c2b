import { defineRoute } from '../../kernel/route'
import type { MultiPageFlow } from '../../kernel/scope'

/** The pages for users who aren't signed in. */
export const signInFlow: MultiPageFlow = { name: 'sign-in' }

export const launchPageRoute = defineRoute('/launch', () => import('./launch_page'), {
  enter: 'none',
  flow: signInFlow,
})
export const appUpdateRequiredRoute = defineRoute('/new_app_version', () => import('./new_app_version_page'), {
  enter: 'fade',
})
/** Makes the login page ask for biometric unlocking at once. */
export type LoginPageRequest = 'requestBiometry'

export const loginRoute = defineRoute<LoginPageRequest | undefined>('/login', () => import('./login_page'), {
  flow: signInFlow,
})
/**
 * Lets the user reset a forgotten password. The argument is the email address that they have typed on the login page.
 */
export const forgotPasswordRoute = defineRoute<string>('/forgot_password', () => import('./forgot_password_page'))

export type AccountCreationFromScreen = 'welcome' | 'login'

export const accountCreationRoute = defineRoute<AccountCreationFromScreen>(
  '/account_creation',
  () => import('./account_creation_page'),
  { flow: signInFlow },
)

export const biometricUnlockOfferRoute = defineRoute('/biometric-page', () => import('./biometric_settings_page'))
