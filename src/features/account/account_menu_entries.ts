import { Bell, Settings } from 'lucide-react'
import { Router } from '../../kernel/router'
import type { AccountMenuEntry } from '../../widgets/frames/account_menu_entry'
import { appSettingsRoute, notificationSettingsRoute } from './account_routes'
import { accountTexts as texts } from './account_texts'

export const accountMenuEntries: readonly AccountMenuEntry[] = [
  {
    place: 'notifications',
    name: texts.notificationSettingTitle,
    icon: Bell,
    event: 'Notification Settings',
    testId: 'account_notifications',
    isOffered: flags => flags.isOn('notificationSettings'),
    open: get => void get(Router).push(notificationSettingsRoute),
  },
  {
    place: 'appSettings',
    name: texts.appSettingsTitle,
    icon: Settings,
    event: 'Profile_Settings',
    testId: 'account_app_settings',
    open: get => void get(Router).push(appSettingsRoute),
  },
]
