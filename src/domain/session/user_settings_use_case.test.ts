import { expect, it } from 'vitest'
import type { CloudProvider } from '../../cloud/cloud_provider'
import type { Operation } from '../../cloud/operation'
import { AppFailure } from '../../kernel/failure'
import { UserSettingsModel } from '../../models/user_settings_model'
import { MemoryPreferences } from '../../platform/preferences'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { KeyValueStore } from '../../storage/key_value_store'
import { UserSettingsUseCase } from './user_settings_use_case'

const told = (isPushNotificationEnabled: boolean) => UserSettingsModel.parse({ isPushNotificationEnabled })

it('keeps the user’s last change, whatever was on its way before and without a signal afterwards', async () => {
  const answers: ((settings: UserSettingsModel) => void)[] = []
  let isOffline = false
  const send = async ({ method }: Operation<unknown>) => {
    if (isOffline) throw new AppFailure('unreachable', 'on purpose')
    return method === 'GET' ? new Promise(resolve => answers.push(resolve)) : undefined
  }
  const open = () => {
    const clearCache = new ClearCacheUseCase(new MemoryPreferences())
    return new UserSettingsUseCase({ send } as unknown as CloudProvider, new KeyValueStore(), clearCache)
  }
  const first = open()
  const loaded = first.load()
  answers[0]?.(told(true))
  await loaded
  const late = first.load()
  await first.setPushNotifications(false)
  answers[1]?.(told(true))
  await late
  expect(first.settings.value).toEqual(told(false))

  isOffline = true
  const next = open()
  await next.load({ restoreFromLocal: true })
  expect(next.settings.value?.isPushNotificationEnabled).toBe(false)
})
