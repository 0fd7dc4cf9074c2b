import type { SettingsModel } from '../../domain/devices/settings/settings_model'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { Model } from '../../models/camera/product_model_and_device_type'
import { getDeviceModelNumber, settingsAnalyticsProperties } from './settings_analytics'

/** Analytics properties for copying a setting to other cameras. */
export const multicamAnalyticsProperties = (
  camera: AppCameraModel,
  settings: SettingsModel,
  targets: readonly Model[],
) => ({
  ...settingsAnalyticsProperties(camera, settings),
  'Source Device Model ID': getDeviceModelNumber(camera.model) ?? '',
  'Target Device Model ID': targets.map(getDeviceModelNumber),
})
