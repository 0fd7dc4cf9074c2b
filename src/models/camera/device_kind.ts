import { compareBuilds } from '../../utils/versions'
import type { Model } from './camera_type'
import { deviceModelOf } from './device_models'

// The questions that the app asks about a device's hardware.

export type DeviceType = 'camera' | 'feeder' | 'weatherStation'

export const deviceTypeOf = (model: Model): DeviceType => deviceModelOf(model).type ?? 'camera'

/** The number of the product series, from 1, by which its picture is found. */
export const cameraSeriesOf = (model: Model): number | undefined => deviceModelOf(model).series

/** Looks all around through six lenses, each with a zone of its own. */
export function is360Camera(model: Model): boolean {
  const { settings } = deviceModelOf(model)
  return settings === 'camera360' || settings === 'other360'
}

export const supportsLiveView = (model: Model): boolean => deviceModelOf(model).hasLiveView ?? false

/** Records videos in 4K, not only in HD. */
export const has4KVideo = (model: Model): boolean => deviceModelOf(model).has4KVideo ?? false

/** Keeps its media inside, not on a card that one can take out. */
export const hasInternalStorage = (model: Model): boolean => deviceModelOf(model).storage === 'internal'

/** Can send a better version of a picture later. */
export const supportsHqRequest = (model: Model): boolean => deviceModelOf(model).hasHq ?? true

/** Takes a picture, or feeds, when asked from afar. */
export const supportsOnDemand = (model: Model): boolean => deviceModelOf(model).hasOnDemand ?? true

/** Can tell animals from branches by itself, once it has the firmware for it. */
export const hasDetection = (model: Model): boolean => deviceModelOf(model).detectionFrom !== undefined

/** The older of these models learned it with a firmware; of the others it is taken for granted. */
export function firmwareDetects(model: Model, firmware: string | undefined): boolean {
  const { detectionFrom } = deviceModelOf(model)
  return detectionFrom === undefined || (firmware !== undefined && compareBuilds(firmware, detectionFrom) >= 0)
}

export const deviceBrandName = (model: Model): string => deviceModelOf(model).brand ?? 'Quarrow Cam'

/** The word for the device in what the app reports of its use. */
export function deviceKindName(model: Model | undefined): string {
  const type = model === undefined ? 'camera' : deviceTypeOf(model)
  if (type === 'feeder') return 'Feeder'
  if (type === 'weatherStation') return 'Weather Station'
  return model !== undefined && is360Camera(model) ? '360 camera' : 'non-360 camera'
}
