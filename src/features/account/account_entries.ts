import { Bell, Settings } from 'lucide-react'
import { Router } from '../../kernel/router'
import type { AccountEntry } from '../../widgets/frames/account_entry'
import { appSettingsRoute, notificationSettingsRoute } from './account_routes'
import { accountTexts as texts } from './account_texts'

export const accountEntries: readonly AccountEntry[] = [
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
