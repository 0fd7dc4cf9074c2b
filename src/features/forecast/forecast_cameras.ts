import type { AppCameraModel } from '../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../models/camera/device_kind'

/** The user's own cameras with a plan. Until a camera's plan is known, nobody may say that it has none. */
export const canHaveForecast = ({ model, isForeign, subscription, isPlanKnown }: AppCameraModel): boolean =>
  deviceTypeOf(model) === 'camera' && !isForeign && (subscription !== undefined || !isPlanKnown)
