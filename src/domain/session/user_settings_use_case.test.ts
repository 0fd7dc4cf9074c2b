import { expect, it } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { AppFailure } from '../../kernel/failure'
import { UserSettingsModel } from '../../models/user_settings_model'
import { createInMemoryClearCache } from '../../storage/in_memory_preference_store'
import { KeyValueStore } from '../../storage/key_value_store'
import { UserSettingsUseCase } from './user_settings_use_case'

const settingsWith = (isPushNotificationEnabled: boolean) => UserSettingsModel.parse({ isPushNotificationEnabled })

it('keeps the user’s last change despite an outdated response, and after an offline restart', async () => {
  const responses: ((settings: UserSettingsModel) => void)[] = []
  let isOffline = false
  const send = async ({ method }: ApiCall<unknown>) => {
    if (isOffline) throw new AppFailure('unreachable', 'on purpose')
    return method === 'GET' ? new Promise(resolve => responses.push(resolve)) : undefined
  }
  const open = () => {
    const clearCache = createInMemoryClearCache()
    return new UserSettingsUseCase({ send } as unknown as CloudProvider, new KeyValueStore(), clearCache)
  }
  const first = open()
  const loaded = first.load()
  responses[0]?.(settingsWith(true))
  await loaded
  const late = first.load()
  await first.setPushNotifications(false)
  responses[1]?.(settingsWith(true))
  await late
  expect(first.settings.value).toEqual(settingsWith(false))

  isOffline = true
  const next = open()
  await next.load({ restoreFromLocal: true })
  expect(next.settings.value?.isPushNotificationEnabled).toBe(false)
})
