import { isSimActivated } from './activation_state'
import type { AppCameraModel } from './app_camera_model'
import { hasPermission } from './device_access_rights'
import { deviceTypeOf } from './device_kind'
import type { ChangedEvent } from './device_status_changes'
import { hasRunningPlan } from './running_plan'

/** Whether the feeder has a planner for feeding programs. Only feeders with a running plan feed by them. */
export const hasFeedingPlanner = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'feeder' && isSimActivated(camera) && hasRunningPlan(camera)

/** Whether this user can ask the feeder to feed or to measure its feed, whatever its current state. */
export const canRequestFeeding = (camera: AppCameraModel): boolean =>
  hasFeedingPlanner(camera) && camera.isCalibrated !== false && hasPermission(camera, 'requestOnDemand')

/**
 * Whether the hopper is empty. The server may still report that for a while after a refill, so a measured level counts
 * more.
 */
export const isHopperEmpty = (
  { feedLevel = 0 }: Pick<AppCameraModel, 'feedLevel'>,
  events: readonly ChangedEvent[],
): boolean => feedLevel === 0 && events.includes('emptyFeedLevel')

/** Whether this user should calibrate the feeder for the first time. False until its plan is loaded. */
export const needsFirstCalibration = (camera: AppCameraModel): boolean =>
  hasFeedingPlanner(camera) &&
  camera.hasSubscription &&
  camera.isCalibrated === false &&
  hasPermission(camera, 'requestOnDemand')
