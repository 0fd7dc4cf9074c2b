import { isSimActivated } from './activation_state'
import type { AppCameraModel } from './app_camera_model'
import { hasPermission } from './device_access_rights'
import { deviceTypeOf } from './device_kind'
import type { ChangedEvent } from './device_status_changes'
import { hasRunningPlan } from './running_plan'

/** Whether the feeder has a planner for feeding programs. Only feeders with a running plan feed by them. */
export const hasFeedingPlanner = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'feeder' && isSimActivated(camera) && hasRunningPlan(camera)

/** Whether this user can ask the feeder to feed or to measure its feed. The feeder may still be busy or empty. */
export const canRequestFeeding = (camera: AppCameraModel): boolean =>
  hasFeedingPlanner(camera) && camera.isCalibrated !== false && hasPermission(camera, 'requestOnDemand')

/**
 * Whether the measured level shows that the hopper isn't low. After a refill, the server may still report a low or empty
 * hopper for a while: ignore these events then.
 */
export const isHopperFilled = ({ feedLevel = 0 }: Pick<AppCameraModel, 'feedLevel'>): boolean => feedLevel > 20

/** Whether the server reports that the hopper is empty, and it hasn't been refilled since. */
export const isHopperEmpty = (feeder: Pick<AppCameraModel, 'feedLevel'>, events: readonly ChangedEvent[]): boolean =>
  events.includes('emptyFeedLevel') && !isHopperFilled(feeder)

/** Whether this user should calibrate the feeder for the first time. False until its plan is loaded. */
export const needsFirstCalibration = (camera: AppCameraModel): boolean =>
  hasFeedingPlanner(camera) &&
  camera.hasSubscription &&
  camera.isCalibrated === false &&
  hasPermission(camera, 'requestOnDemand')
