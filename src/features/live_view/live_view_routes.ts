import { defineRoute } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

export interface LiveViewPageArgs {
  readonly camera: AppCameraModel
  /** The live view time that is left in the camera's plan. */
  readonly remainingSeconds: number
  /**
   * Resolves to what prevents the live view, if anything. The page opens without waiting for this, but only starts the
   * camera afterwards.
   */
  readonly obstacle: Promise<LiveViewObstacle | undefined>
}

/** `alreadyStarted`: someone else is watching. */
export type LiveViewObstacle = 'lowBattery' | 'alreadyStarted'

/** Why a live view has ended, if the app shows a message about it. */
export type LiveViewPageResult =
  | 'error'
  | 'cameraStopped'
  | 'accessLost'
  | 'outOfMinutes'
  | 'alreadyStarted'
  | 'left5minutes'
  | 'left10minutes'
  | 'timeout'
  | 'rtcConnectionLost'
  | 'completedAfterLowBattery'
  | 'completedAfter5Minutes'
  | 'completedAfterExtended5Minutes'
  | 'completedAfterExtended10Minutes'
  | 'completedAfterExtended15Minutes'

export const liveViewRoute = defineRoute<LiveViewPageArgs, LiveViewPageResult>(
  '/home/live_view',
  () => import('./live_view_page'),
  { enter: 'fade' },
)
