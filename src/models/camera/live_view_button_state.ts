import { compareBuilds } from '../../utils/versions'
import { hasPermission } from './access_rights'
import type { AppCameraModel } from './app_camera_model'
import { hasBatteryForLiveView } from './battery'
import { liveViewSecondsLeft } from './camera_subscription'
import { supportsLiveView } from './device_kind'
import type { OnDemandState } from './on_demand'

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

/** Which warning about the minutes left is due. */
export type LowMinutesPopupType = 'tenMinutes' | 'fiveMinutes'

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

interface Circumstances {
  readonly isFirmwarePending?: boolean
  readonly isCameraNotReady?: boolean
  readonly lowMinutesPopupType?: LowMinutesPopupType | undefined
}

/** What the live-view button says. The first hindrance counts: what the user can do about it comes before the rest. */
export function liveViewButtonState(camera: AppCameraModel, circumstances: Circumstances = {}): LiveViewButtonState {
  const { subscription } = camera
  const { isFirmwarePending, isCameraNotReady, lowMinutesPopupType } = circumstances
  const base = byOnDemandState[camera.onDemandState ?? 'off']

  if (subscription?.subscriptionStatus === 'activeNotPaid') return 'subscriptionNotPaid'
  const isInPlan = !subscription?.liveViewSupported || subscription.liveViewEnabled
  if (!isInPlan && hasPermission(camera, 'changeSubscription')) return 'upgradePlan'
  if (!hasLiveViewFirmware(camera)) return isFirmwarePending ? 'pendingFirmware' : 'needFirmware'
  if (!hasBatteryForLiveView(camera)) return 'lowBattery'
  if (subscription && liveViewSecondsLeft(subscription) === 0) return 'outOfMinutes'
  if (isCameraNotReady) return 'cameraNotReady'
  if (camera.isForeign || base !== 'active') return base
  if (lowMinutesPopupType === 'tenMinutes') return 'left10minutes'
  return lowMinutesPopupType === 'fiveMinutes' ? 'left5minutes' : base
}

/** Whether the camera is free for a live view, whatever its plan says. */
export const onDemandLiveViewButtonState = ({ onDemandState = 'off' }: AppCameraModel): LiveViewButtonState =>
  byOnDemandState[onDemandState]

/** Whether a card offers live view at all. Who can do nothing about a hindrance needn't see the button. */
export function isLiveViewAvailable(camera: AppCameraModel): boolean {
  const { model, isForeign, subscription } = camera
  if (!supportsLiveView(model) || !subscription) return false
  if (!isForeign) return subscription.liveViewSupported
  const isPaid = subscription.subscriptionStatus !== 'activeNotPaid'
  const hasMinutes = subscription.liveViewEnabled && liveViewSecondsLeft(subscription) > 0
  return hasPermission(camera, 'requestLiveView') && hasMinutes && isPaid && hasLiveViewFirmware(camera)
}

/** A device that doesn't tell its firmware can't be trusted with live view. */
export function hasLiveViewFirmware({ firmware, subscription }: AppCameraModel): boolean {
  if (firmware === undefined) return false
  const needed = subscription?.liveViewFirmwareMinVersion
  return needed === undefined || compareBuilds(firmware, needed) >= 0
}
