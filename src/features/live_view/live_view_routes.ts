import { route } from '../../kernel/route'
import type { AppCameraModel } from '../../models/camera/app_camera_model'

export interface LiveViewArgument {
  readonly camera: AppCameraModel
  /** What the camera's plan still holds. */
  readonly remainingSeconds: number
  /** Asked at the tap. The page comes at once; the camera is only called when this says no. */
  readonly isBatteryTooLow: Promise<boolean>
}

/** How a live view ended, when there is something to say about it. */
export type LiveViewPageResult =
  | 'error'
  | 'cameraStopped'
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

export const liveViewRoute = route<LiveViewArgument, LiveViewPageResult>(
  '/home/live_view',
  () => import('./live_view_page'),
  { enter: 'fade' },
)
