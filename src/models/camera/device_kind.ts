import { compareFirmwareBuildNumbers } from '../../utils/versions'
import { getDeviceModelProperties } from './device_models'
import type { Model } from './product_model_and_device_type'

// What each device model is and can do.

export type DeviceType = 'camera' | 'feeder' | 'weatherStation'

export const deviceTypeOf = (model: Model): DeviceType => getDeviceModelProperties(model).type ?? 'camera'

/** Number of the product series, from 1, which selects the product image. */
export const cameraSeriesOf = (model: Model): number | undefined => getDeviceModelProperties(model).series

/** Whether the camera covers all directions. They are divided into six zones, with one photo for each. */
export function is360Camera(model: Model): boolean {
  const { settings } = getDeviceModelProperties(model)
  return settings === 'camera360' || settings === 'other360'
}

export const supportsLiveView = (model: Model): boolean => getDeviceModelProperties(model).hasLiveView ?? false

export const has4KVideo = (model: Model): boolean => getDeviceModelProperties(model).has4KVideo ?? false

/** Whether the camera has internal storage instead of a memory card. */
export const hasInternalStorage = (model: Model): boolean => getDeviceModelProperties(model).storage === 'internal'

/** Whether the camera can send a photo again in high quality. */
export const supportsHqRequest = (model: Model): boolean => getDeviceModelProperties(model).hasHq ?? true

/** Whether the device takes a photo, or feeds, on request. */
export const supportsOnDemand = (model: Model): boolean => getDeviceModelProperties(model).hasOnDemand ?? true

/** Whether the camera itself can recognize animals, given the right firmware. */
export const supportsAnimalDetection = (model: Model): boolean =>
  getDeviceModelProperties(model).detectionFrom !== undefined

/** Whether the firmware supports animal recognition. Always true for models without a minimum version. */
export function hasAnimalDetectionFirmware(model: Model, firmware: string | undefined): boolean {
  const { detectionFrom } = getDeviceModelProperties(model)
  return (
    detectionFrom === undefined || (firmware !== undefined && compareFirmwareBuildNumbers(firmware, detectionFrom) >= 0)
  )
}

export const deviceBrandName = (model: Model): string => getDeviceModelProperties(model).brand ?? 'Quarrow Cam'

/** Name of the device type in analytics events. */
export function deviceKindName(model: Model | undefined): string {
  const type = model === undefined ? 'camera' : deviceTypeOf(model)
  if (type === 'feeder') return 'Feeder'
  if (type === 'weatherStation') return 'Weather Station'
  return model !== undefined && is360Camera(model) ? '360 camera' : 'non-360 camera'
}
