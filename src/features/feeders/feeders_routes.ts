import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../../models/feeders/feeder_program'

export interface FeederArgs {
  readonly camera: AppCameraModel
}

/** How long and how fast, and then it feeds. */
export const feedNowRoute = route<FeederArgs>('/feed_now_page', () => import('./feed_now_page'))

/** For somebody who stands at the feeder with a sack. Gives true when the feeder knows how full it is. */
export const fillHopperRoute = route<FeederArgs, boolean>(
  '/fill_hopper',
  () => import('./calibration/fill_hopper_page'),
)

/** What somebody wants of a feeder that has to get ready for it. */
export type FeederPurpose = 'feeding' | 'refill' | 'calibration'

export interface SyncArgs extends FeederArgs {
  readonly purpose: FeederPurpose
}

/** Waits until a feeder takes requests. Gives whether it does. */
export const feederSyncRoute = route<SyncArgs, boolean>('/feeder_sync', () => import('./calibration/feeder_sync_page'))

export interface CalibrationArgs extends FeederArgs {
  /** The feeder knows its levels, and is to learn them anew. */
  readonly isRecalibration?: boolean
}

export const calibrationRoute = route<CalibrationArgs>('/calibration', () => import('./calibration/calibration_page'))

/** What a feeder has thrown, and how long the rest will last. */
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
  /** Which feeding time is asked for: the first of a new program, another one, or one that is there already. */
  readonly of:
    | { readonly newProgram: string }
    | { readonly program: FeederProgramModel; readonly slot?: FeederProgramTimeSlot }
}

export const feedingTimeRoute = route<FeedingTimeArgs>(
  '/feeder_planner/feeder_time',
  () => import('./planner/feeding_time_page'),
)
