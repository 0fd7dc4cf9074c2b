import { route } from '../../kernel/route'

export const accountRoute = route('/home/account', () => import('./account_page'), {
  enter: 'none',
  shellPath: '/home',
})

export const personalInfoRoute = route('/personal_info', () => import('./personal_info_page'))

/** Resolves to true if the password was changed. */
export const changePasswordRoute = route<void, boolean>('/change_password', () => import('./change_password_page'))

export const deletingAccountRoute = route('/deleting_account', () => import('./deleting_account_page'))

export const appSettingsRoute = route('/app_settings', () => import('./app_settings_page'))

export const notificationSettingsRoute = route(
  '/notification_settings',
  () => import('./notifications/notification_settings_page'),
)
