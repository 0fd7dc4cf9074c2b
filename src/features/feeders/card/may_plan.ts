import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'

/** Without a plan no program runs: a planner would promise what nobody feeds. */
export const mayPlan = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'feeder' &&
  camera.simState === 'activated' &&
  (camera.hasSubscription || !camera.isPlanKnown || camera.isForeign)
