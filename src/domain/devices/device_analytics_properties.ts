/*
 * Turns a camera record and a requested media type into analytics data: one function builds the
 * event's properties, the other picks the event's name.
 */
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { OnDemandType } from '../../models/camera/current_camera_activity'
import { deviceInfoProperties } from '../../models/camera/device_analytics'
import { deviceKindName } from '../../models/camera/device_kind'

interface Options {
  /**
   * A type ending in `Zone3` also sets the `Zone` property to `3`; without such an ending, `Zone`
   * is empty.
   */
  readonly type?: OnDemandType
  readonly isForced?: boolean
  /**
   * Unless this is true, the result has no `User Type` key at all, while a missing `type` still
   * gives empty strings.
   */
  readonly isUserTypeRequired?: boolean
}

/** Properties of analytics events about a device's card. */
export function deviceAnalyticsProperties(camera: AppCameraModel, options: Options = {}) {
  const { type, isForced = false, isUserTypeRequired = false } = options
  const info = deviceInfoProperties(camera)
  return {
    Model: info.Model,
    'Device Type': deviceKindName(camera.model),
    'Device IMEI': info['Device IMEI'],
    'Device Battery level': info['Device Battery level'],
    'Storage Level': info['Storage Level'],
    'Solar Battery Level': info['Solar Battery Level'],
    'Camera S/W version': info['Camera S/W version'],
    'Subscription Status': camera.subscription?.subscriptionStatus ?? '',
    'Requested Media Type': type ?? '',
    Forced: String(isForced),
    Zone: /Zone(\d)$/.exec(type ?? '')?.[1] ?? '',
    ...(isUserTypeRequired && { 'User Type': info['User Type'] }),
  }
}

export function getPhotoOrVideoRequestEventName(type: OnDemandType): string | undefined {
  if (type.startsWith('video')) return 'Device Card_OnDemand_Video'
  // `photo180` has no event name, so callers must handle undefined. Any other type that isn't a
  // video or `photo360` counts as a plain photo.
  if (type === 'photo180') return undefined
  return type === 'photo360' ? 'Device Card_OnDemand_360Photo' : 'Device Card_OnDemand_Photo'
}
