import { expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import type { CloudProvider } from '../../cloud/cloud_provider'
import { AppFailure } from '../../kernel/failure'
import { UserSettingsModel } from '../../models/user_settings_model'
import { createUserFolderForTests } from '../../testing/test_user_folder'
import { UserSettingsUseCase } from './user_settings_use_case'

const settingsWith = (isPushNotificationEnabled: boolean) => UserSettingsModel.parse({ isPushNotificationEnabled })

it('keeps the user’s last change despite an outdated response, and after an offline restart', async () => {
  const responses: ((settings: UserSettingsModel) => void)[] = []
  let isOffline = false
  const send = async ({ method }: ApiCall<unknown>) => {
    if (isOffline) throw new AppFailure('unreachable', 'on purpose')
    return method === 'GET' ? new Promise(resolve => responses.push(resolve)) : undefined
  }
  const open = () => new UserSettingsUseCase({ send } as unknown as CloudProvider, createUserFolderForTests())
  const first = open()
  const loaded = first.request.load()
  responses[0]?.(settingsWith(true))
  await loaded
  const late = first.request.reload()
  await first.setPushNotifications(false)
  responses[1]?.(settingsWith(true))
  await late
  expect(first.settings.value).toEqual(settingsWith(false))

  isOffline = true
  const next = open()
  await next.request.load()
  expect(next.settings.value?.isPushNotificationEnabled).toBe(false)
})

it('shows a change while it is being sent, and sends the next one afterwards', async () => {
  const requests: { readonly body: unknown; readonly settle: (error?: AppFailure) => void }[] = []
  const send = ({ method, body }: ApiCall<unknown>) =>
    method === 'GET'
      ? Promise.resolve(settingsWith(true))
      : new Promise<void>((resolve, reject) =>
          requests.push({ body, settle: error => (error ? reject(error) : resolve()) }),
        )
  const useCase = new UserSettingsUseCase({ send } as unknown as CloudProvider, createUserFolderForTests())
  await useCase.request.reload()
  const isOn = () => useCase.settings.value?.isPushNotificationEnabled

  const off = useCase.setPushNotifications(false)
  await useCase.request.reload()
  expect(isOn()).toBe(false)
  const on = useCase.setPushNotifications(true)
  expect(isOn()).toBe(true)
  expect(requests).toHaveLength(1)
  requests[0]?.settle()
  await off
  expect(isOn()).toBe(true)
  await vi.waitFor(() => expect(requests).toHaveLength(2))
  requests[1]?.settle(new AppFailure('refused', 'on purpose'))
  await expect(on).rejects.toThrow('on purpose')
  expect(isOn()).toBe(false)
})
