import { route } from '../../kernel/route'
import type { Flow } from '../../kernel/scope'

/** From the first page until somebody is in. */
export const signInFlow: Flow = { name: 'sign-in' }

export const launchRoute = route('/launch', () => import('./launch_page'), { enter: 'none', flow: signInFlow })
export const newAppVersionRoute = route('/new_app_version', () => import('./new_app_version_page'), { enter: 'fade' })
/** The phone's lock is asked for at once, in the password's place. */
export type LoginPageRequest = 'requestBiometry'

export const loginRoute = route<LoginPageRequest | undefined>('/login', () => import('./login_page'), {
  flow: signInFlow,
})
/** With the address that somebody has tried to log in with. */
export const forgotPasswordRoute = route<string>('/forgot_password', () => import('./forgot_password_page'))

/** Where somebody decided to get an account. */
export type AccountCreationFromScreen = 'welcome' | 'login'

export const accountCreationRoute = route<AccountCreationFromScreen>(
  '/account_creation',
  () => import('./account_creation_page'),
  { flow: signInFlow },
)

/** Offers to open the app with a finger or a face. */
export const biometricRoute = route('/biometric-page', () => import('./biometric_settings_page'))
