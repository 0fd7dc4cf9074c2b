import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import { deviceKindName } from '../../models/camera/device_kind'
import type { OnDemandType } from '../../models/camera/on_demand'

interface Options {
  readonly type?: OnDemandType
  readonly isForced?: boolean
  readonly isUserTypeRequired?: boolean
}

/** How reports describe what was done with a device's card. */
export function deviceAnalyticsProperties(camera: AppCameraModel, options: Options = {}) {
  const { type, isForced = false, isUserTypeRequired = false } = options
  const known = deviceInfoProperties(camera)
  return {
    Model: known.Model,
    'Device Type': deviceKindName(camera.model),
    'Device IMEI': known['Device IMEI'],
    'Device Battery level': known['Device Battery level'],
    'Storage Level': known['Storage Level'],
    'Solar Battery Level': known['Solar Battery Level'],
    'Camera S/W version': known['Camera S/W version'],
    'Subscription Status': camera.subscription?.subscriptionStatus ?? '',
    'Requested Media Type': type ?? '',
    Forced: String(isForced),
    Zone: /Zone(\d)$/.exec(type ?? '')?.[1] ?? '',
    ...(isUserTypeRequired && { 'User Type': known['User Type'] }),
  }
}

/** What the request of a kind is called in reports. */
export function onDemandEvent(type: OnDemandType): string | undefined {
  if (type.startsWith('video')) return 'Device Card_OnDemand_Video'
  if (type === 'photo180') return undefined
  return type === 'photo360' ? 'Device Card_OnDemand_360Photo' : 'Device Card_OnDemand_Photo'
}
