import { expect, it } from 'vitest'
import { BasicAnalyticsUseCase } from '../../../diagnostics/basic_analytics_use_case'
import { OptimisticList } from '../../../kernel/optimistic_list'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import { sampleDeviceActivation as device } from '../../../testing/sample_device_activation'
import { DeviceReplacementAnalyticsUseCase } from './replacement_analytics'

it('adds the old device to all events, although it leaves the list when its plan has moved', () => {
  const cameras = new OptimisticList<AppCameraModel>(({ id }) => id)
  const subscription = { subscriptionStatus: 'suspendingActive' }
  const record = { id: 'old', cloudId: 1, imei: '7', model: 301, name: 'Creek', email: '', subscription }
  cameras.setCached([AppCameraModel.parse(record)])
  const events: object[] = []
  const basicAnalytics = new BasicAnalyticsUseCase(undefined as never, async () => undefined)
  basicAnalytics.trackEvent = async (_, properties = {}) => void events.push(properties)
  const analytics = new DeviceReplacementAnalyticsUseCase(
    basicAnalytics,
    { isOn: () => true },
    { cameras },
    { reportStep: () => false, reportCard: () => false },
  )
  const replacing = (id: string): ActivationModel => ({
    ...device,
    replaced: { physicalDeviceIdentifier: id, model: 301, name: '' },
  })
  analytics.begin(replacing('old'))
  analytics.track('Import Plan')
  cameras.startRequest().put('old', undefined)
  analytics.begin(replacing('old'))
  analytics.track('Import Plan_Success')
  analytics.begin(replacing('another'))
  analytics.track('Replace Device_Select Device')
  const oldDevice = { 'IMEI Number (old device)': '7', 'Old Device Subscription Status': 'Suspending Active' }
  const newDevice = { 'IMEI Number (new device)': '86', 'Flow Type': 'Scan QR' }
  expect(events).toEqual([{ ...newDevice, ...oldDevice }, { ...newDevice, ...oldDevice }, newDevice])
})
