import { route } from '../../kernel/route'

export const launchRoute = route('/launch', () => import('./launch_page'), { enter: 'none' })
export const newAppVersionRoute = route('/new_app_version', () => import('./new_app_version_page'), { enter: 'fade' })
/** The phone's lock is asked for at once, in the password's place. */
export type LoginPageRequest = 'requestBiometry'

export const loginRoute = route<LoginPageRequest | undefined>('/login', () => import('./login_page'))
export const forgotPasswordRoute = route('/forgot_password', () => import('./forgot_password_page'))
