import { defineRoute } from '../../kernel/route'

export const accountRoute = defineRoute('/home/account', () => import('./account_page'), {
  enter: 'none',
  layoutPath: '/home',
})

export const personalInfoRoute = defineRoute('/personal_info', () => import('./personal_info_page'))

/** Resolves to true if the password was changed. */
export const changePasswordRoute = defineRoute<void, boolean>(
  '/change_password',
  () => import('./change_password_page'),
)

export const accountDeletionRoute = defineRoute('/deleting_account', () => import('./deleting_account_page'))

export const appSettingsRoute = defineRoute('/app_settings', () => import('./app_settings_page'))

export const notificationSettingsRoute = defineRoute(
  '/notification_settings',
  () => import('./notifications/notification_settings_page'),
)
