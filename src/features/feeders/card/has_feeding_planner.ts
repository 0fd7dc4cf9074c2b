import { isSimActivated } from '../../../models/camera/activation_state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'

/** Whether the feeder has a planner for feeding programs. Only feeders with a service plan run such programs. */
export const hasFeedingPlanner = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'feeder' &&
  isSimActivated(camera) &&
  (camera.hasSubscription || !camera.isPlanKnown || camera.isForeign)
