import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { getDeviceHardwareAnalyticsProperties } from './settings_analytics'

/** Analytics properties that describe a device's groups and the users it's shared with. */
export const accessAnalyticsProperties = (
  camera: AppCameraModel,
  groups: readonly CameraGroupModel[],
  action: 'Groups' | 'Shared Access' | '' = '',
) => ({
  Action: action,
  ...getDeviceHardwareAnalyticsProperties(camera),
  Groups: groups.filter(({ devices }) => devices.includes(camera.id)).map(({ name }) => name),
  'Shared Access': camera.sharedWith,
})
