import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'

/**
 * Whether a device can have a forecast: only the user's own cameras with a plan. A plan that isn't loaded yet counts as
 * existing.
 */
export const canDeviceHaveForecast = ({ model, isForeign, subscription, isPlanKnown }: AppCameraModel): boolean =>
  deviceTypeOf(model) === 'camera' && !isForeign && (subscription !== undefined || !isPlanKnown)
