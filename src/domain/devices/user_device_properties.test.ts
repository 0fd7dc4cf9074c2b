import { expect, it } from 'vitest'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { getUserDevicesAnalyticsProperties } from './user_device_properties'

const device = (modelName: string | undefined, plan: object | undefined, isForeign = false) =>
  ({ modelName, isForeign, subscription: plan }) as AppCameraModel

it('counts owned and shared devices, and lists each model once', () => {
  const active = { subscriptionStatus: 'active' }
  const devices = [
    device('X80', active),
    device('X80', { ...active, liveViewSubscriptionEnabled: true }),
    device('Q3', { subscriptionStatus: 'inactive' }),
    device(undefined, undefined),
    device('Q5', active, true),
  ]
  expect(getUserDevicesAnalyticsProperties(devices)).toEqual({
    $number_of_owned_cameras: 4,
    $number_of_shared_cameras: 1,
    $models_of_owned_cameras: 'X80, Q3',
    $models_of_shared_cameras: 'Q5',
    $models_of_owned_cameras_with_subscription: 'X80',
    $models_of_shared_cameras_with_subscription: 'Q5',
    $models_of_owned_cameras_with_live_view: 'X80',
  })
})
