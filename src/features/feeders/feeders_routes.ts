import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../../models/feeders/feeder_program'

export interface FeederArgs {
  readonly camera: AppCameraModel
}

/** Feeds at once, for a chosen duration and speed. */
export const feedNowRoute = route<FeederArgs>('/feed_now_page', () => import('./feed_now_page'))

/** Measures the feed after a refill. The result is true if the feeder has measured it. */
export const fillHopperRoute = route<FeederArgs, boolean>(
  '/fill_hopper',
  () => import('./calibration/fill_hopper_page'),
)

/** What the user wants to do once the feeder is ready for requests. */
export type FeederTask = 'feeding' | 'refill' | 'calibration'

export interface SyncArgs extends FeederArgs {
  readonly purpose: FeederTask
}

/** Waits until a feeder accepts requests. The page's result is true once it does. */
export const feederSyncRoute = route<SyncArgs, boolean>('/feeder_sync', () => import('./calibration/feeder_sync_page'))

export interface CalibrationArgs extends FeederArgs {
  /** Whether the feeder has been calibrated before. */
  readonly isRecalibration?: boolean
}

export const calibrationRoute = route<CalibrationArgs>('/calibration', () => import('./calibration/calibration_page'))

/** Shows how much a feeder has dispensed, and when its hopper will be empty. */
export const feedUsageRoute = route<FeederArgs>('/feed_usage_page', () => import('./usage/feed_usage_page'))

export const feederPlannerRoute = route<FeederArgs>(
  '/feeder_planner/feeder_planner_program_page',
  () => import('./planner/planner_page'),
)

export interface ProgramArgs extends FeederArgs {
  readonly program: FeederProgramModel
}

export const programRoute = route<ProgramArgs>('/feeder_planner/program_info', () => import('./planner/program_page'))

export const programNameRoute = route<FeederArgs>(
  '/feeder_planner/feeder_create_name',
  () => import('./planner/program_name_page'),
)

export interface FeedingTimeArgs extends FeederArgs {
  /** The feeding time to edit: the first one of a new program, an additional one, or an existing one. */
  readonly target:
    | { readonly newProgram: string }
    | { readonly program: FeederProgramModel; readonly slot?: FeederProgramTimeSlot }
}

export const feedingTimeRoute = route<FeedingTimeArgs>(
  '/feeder_planner/feeder_time',
  () => import('./planner/feeding_time_page'),
)
