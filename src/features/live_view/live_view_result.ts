import { isFirmwareTooOldForLongerSessions } from '../../domain/live_view/live_view_duration'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import type { LiveViewPageResult } from './live_view_routes'
import type { LiveViewEndReason } from './session/live_view_bloc'

const results: Record<Exclude<LiveViewEndReason, 'sessionOver'>, LiveViewPageResult> = {
  failed: 'error',
  alreadyStarted: 'alreadyStarted',
  outOfMinutes: 'outOfMinutes',
  left10minutes: 'left10minutes',
  left5minutes: 'left5minutes',
  lowBattery: 'completedAfterLowBattery',
  connectionLost: 'rtcConnectionLost',
  cameraStopped: 'cameraStopped',
  accessLost: 'accessLost',
  timeout: 'timeout',
}

export function createLiveViewPageResult(
  end: LiveViewEndReason,
  camera: AppCameraModel,
  watchedSeconds: number,
): LiveViewPageResult {
  if (end !== 'sessionOver') return results[end]
  if (isFirmwareTooOldForLongerSessions(camera)) return 'completedAfter5Minutes'
  if (watchedSeconds < 600) return 'completedAfterExtended5Minutes'
  return watchedSeconds < 840 ? 'completedAfterExtended10Minutes' : 'completedAfterExtended15Minutes'
}
