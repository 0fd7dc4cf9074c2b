/*
 * Builds the properties that identify a device, its IMEI and kind, in the map's analytics events.
 */
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceKindName } from '../../models/camera/device_kind'

export const getMapDeviceAnalyticsProperties = ({ imei, model }: Pick<AppCameraModel, 'imei' | 'model'>) => ({
  'IMEI Number': imei,
  'Device Type': deviceKindName(model),
})
