import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { FeederProgramModel, FeederProgramTimeSlot } from '../../models/feeders/feeder_program'

export interface FeederArgs {
  readonly camera: AppCameraModel
}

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
