/*
 * Decides whether a camera's "Live view" button is shown and which state it has.
 * `isLiveViewAvailable` answers the first question and `liveViewButtonState` the second; neither
 * calls the other. The state starts from what the camera is doing, and problems with plan,
 * firmware, battery and minutes override it in a fixed order. Both use `hasLiveViewFirmware` and
 * the seconds left in the plan, so a change to either affects visibility and state.
 */
import { compareFirmwareBuildNumbers } from '../../utils/versions'
import type { AppCameraModel } from './app_camera_model'
import { hasEnoughBatteryForLiveView } from './battery'
import { getLiveViewSecondsLeftInPlan } from './camera_subscription'
import type { OnDemandState } from './current_camera_activity'
import { hasPermission } from './device_access_rights'
import { supportsLiveView } from './device_kind'
import { hasRunningPlan } from './running_plan'

export type LiveViewButtonState =
  | 'active'
  | 'inactive'
  | 'cameraNotReady'
  | 'left5minutes'
  | 'left10minutes'
  | 'liveViewIsAlreadyActive'
  | 'lowBattery'
  | 'needFirmware'
  | 'onDemandDisabled'
  | 'outOfMinutes'
  | 'pendingFirmware'
  | 'subscriptionNotPaid'
  | 'upgradePlan'

export type LowMinutesPopupType = 'tenMinutes' | 'fiveMinutes'

/**
 * `satisfies` demands an entry for each on-demand state, so a new one can't be forgotten. After a
 * failed, finished or timed-out stream the button is active again, so the user can retry, but
 * 'onDemandTimeout' keeps it inactive.
 */
const byOnDemandState = {
  off: 'onDemandDisabled',
  onDemandEnabled: 'active',
  photoUploaded: 'active',
  photoRequestTimeout: 'active',
  streamFailed: 'active',
  streamFinished: 'active',
  streamRequestTimeout: 'active',
  disconnect: 'active',
  photoRequested: 'inactive',
  videoRequested: 'inactive',
  photoConfirmed: 'inactive',
  onDemandPending: 'inactive',
  onDemandRequested: 'inactive',
  streamStopRequested: 'inactive',
  onDemandTimeout: 'inactive',
  streamRequested: 'liveViewIsAlreadyActive',
  streamStarted: 'liveViewIsAlreadyActive',
} as const satisfies Record<OnDemandState, LiveViewButtonState>

/**
 * Facts that the camera model doesn't hold. Omitted ones count as not applying.
 */
interface Circumstances {
  readonly isFirmwarePending?: boolean
  readonly isCameraNotReady?: boolean
  readonly lowMinutesPopupType?: LowMinutesPopupType | undefined
}

/** State of the "Live view" button. If several problems prevent live view, those that the user can solve come first. */
export function liveViewButtonState(camera: AppCameraModel, circumstances: Circumstances = {}): LiveViewButtonState {
  const { subscription } = camera
  const { isFirmwarePending, isCameraNotReady, lowMinutesPopupType } = circumstances
  // An unknown activity is treated like 'off' and gives 'onDemandDisabled', unless a check below
  // returns first.
  const base = byOnDemandState[camera.onDemandState ?? 'off']

  // Has to precede the upgrade check: an unpaid plan may have live view disabled too, and would
  // otherwise ask for an upgrade.
  if (subscription?.subscriptionStatus === 'activeNotPaid') return 'subscriptionNotPaid'
  // True as well if there is no plan or the plan doesn't support live view, so no upgrade is
  // suggested then.
  const isInPlan = !subscription?.liveViewSupported || subscription.liveViewEnabled
  // A user who may not change the plan isn't stopped here. The remaining checks decide.
  if (!isInPlan && hasPermission(camera, 'changeSubscription')) return 'upgradePlan'
  // A pending update matters only while the installed firmware is too old or unknown.
  if (!hasLiveViewFirmware(camera)) return isFirmwarePending ? 'pendingFirmware' : 'needFirmware'
  if (!hasEnoughBatteryForLiveView(camera)) return 'lowBattery'
  // Without a known plan, the minutes can't be judged, so this check is skipped.
  if (subscription && getLiveViewSecondsLeftInPlan(subscription) === 0) return 'outOfMinutes'
  if (isCameraNotReady) return 'cameraNotReady'
  // Guests get the plain state without a warning about minutes. For the owner, a busy or
  // switched-off camera outweighs the warning.
  if (camera.isForeign || base !== 'active') return base
  if (lowMinutesPopupType === 'tenMinutes') return 'left10minutes'
  return lowMinutesPopupType === 'fiveMinutes' ? 'left5minutes' : base
}

/** Returns the state of the "Live view" button for what the camera is doing. Ignores the camera's plan. */
export const onDemandLiveViewButtonState = ({ onDemandState = 'off' }: AppCameraModel): LiveViewButtonState =>
  byOnDemandState[onDemandState]

/** Whether to show the "Live view" button. It's hidden if live view isn't possible and this user can't change that. */
export function isLiveViewAvailable(camera: AppCameraModel): boolean {
  const { model, isForeign, subscription } = camera
  if (!supportsLiveView(model) || !subscription || !hasRunningPlan(camera)) return false
  // The owner sees the button even if live view isn't enabled or no minutes are left, because its
  // state then names the problem.
  if (!isForeign) return subscription.liveViewSupported
  const isPaid = subscription.subscriptionStatus !== 'activeNotPaid'
  // Unlike the owner, a guest can't buy minutes or enable live view, so these problems hide the
  // button.
  const hasMinutes = subscription.liveViewEnabled && getLiveViewSecondsLeftInPlan(subscription) > 0
  return hasPermission(camera, 'requestLiveView') && hasMinutes && isPaid && hasLiveViewFirmware(camera)
}

/** Whether the firmware supports live view. False if the firmware version is unknown. */
export function hasLiveViewFirmware({ firmware, subscription }: AppCameraModel): boolean {
  // Checked before the requirement, so an unknown version fails even if the plan names no minimum.
  if (firmware === undefined) return false
  const needed = subscription?.liveViewFirmwareMinVersion
  // Equal versions pass, and so does a comparison that yields NaN, which `>= 0` would reject. With
  // '31.014.104' needed, '31.014.103' compares as lower and fails.
  return needed === undefined || !(compareFirmwareBuildNumbers(firmware, needed) < 0)
}
