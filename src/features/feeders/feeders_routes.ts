import { defineRoute } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../../models/feeders/feeder_program'

export interface FeederPageArgs {
  readonly camera: AppCameraModel
}

/** Feeds at once, for a chosen duration and speed. */
export const feedNowRoute = defineRoute<FeederPageArgs>('/feed_now_page', () => import('./feed_now_page'))

/** Measures the feed after a refill. Resolves to true if the measurement has succeeded. */
export const fillHopperRoute = defineRoute<FeederPageArgs, boolean>(
  '/fill_hopper',
  () => import('./calibration/fill_hopper_page'),
)

/** What the user wants to do once the feeder is ready for requests. */
export type FeederConnectionPurpose = 'feeding' | 'refill' | 'calibration'

export interface FeederConnectionProgressArgs extends FeederPageArgs {
  readonly purpose: FeederConnectionPurpose
}

/** Waits until a feeder accepts requests. The page's result is then true. */
export const feederConnectionProgressRoute = defineRoute<FeederConnectionProgressArgs, boolean>(
  '/feeder_sync',
  () => import('./calibration/feeder_connection_progress_page'),
)

export interface FeederCalibrationArgs extends FeederPageArgs {
  readonly isRecalibration?: boolean
}

export const feederCalibrationRoute = defineRoute<FeederCalibrationArgs>(
  '/calibration',
  () => import('./calibration/calibration_page'),
)

/** Shows how much a feeder has dispensed, and when its hopper will be empty. */
export const feedUsageRoute = defineRoute<FeederPageArgs>('/feed_usage_page', () => import('./usage/feed_usage_page'))

export const feedingPlannerRoute = defineRoute<FeederPageArgs>(
  '/feeder_planner/feeder_planner_program_page',
  () => import('./planner/feeder_planner_page'),
)

export interface FeedingProgramArgs extends FeederPageArgs {
  readonly program: FeederProgramModel
}

export const feedingProgramRoute = defineRoute<FeedingProgramArgs>(
  '/feeder_planner/program_info',
  () => import('./planner/feeding_program_page'),
)

export const feedingProgramNameRoute = defineRoute<FeederPageArgs>(
  '/feeder_planner/feeder_create_name',
  () => import('./planner/feeding_program_name_page'),
)

export interface FeedingTimeArgs extends FeederPageArgs {
  /** The feeding time to edit: the first one of a new program, an additional one, or an existing one. */
  readonly target:
    | { readonly newProgram: string }
    | { readonly program: FeederProgramModel; readonly slot?: FeederProgramTimeSlot }
}

export const feedingTimeRoute = defineRoute<FeedingTimeArgs>(
  '/feeder_planner/feeder_time',
  () => import('./planner/feeding_time_page'),
)
