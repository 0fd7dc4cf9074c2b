import { hasPermission } from './access_rights'
import type { AppCameraModel } from './app_camera_model'
import { deviceTypeOf, is360Camera, supportsOnDemand } from './device_kind'
import type { OnDemandState, OnDemandType } from './on_demand'

// What a camera can be asked for from afar, and when it takes a request.

const waiting: readonly (OnDemandState | undefined)[] = ['photoRequested', 'videoRequested', 'photoConfirmed']
const timeouts: readonly (OnDemandState | undefined)[] = ['onDemandTimeout', 'photoRequestTimeout']
const streaming: readonly (OnDemandState | undefined)[] = ['streamRequested', 'streamStarted', 'streamStopRequested']
const open: readonly (OnDemandState | undefined)[] = [
  'onDemandEnabled',
  'photoUploaded',
  'streamFailed',
  'streamFinished',
  'streamRequestTimeout',
  // Whoever was asked in vain, or has lost its line, may be asked again.
  'disconnect',
  'photoRequestTimeout',
  'onDemandTimeout',
]

/** The camera owes an answer: a photo or video was asked for and hasn't come yet. */
export const isAwaited = (state: OnDemandState | undefined): boolean => waiting.includes(state)

/** Somebody is watching a live view. Until it ends, the camera takes no other requests. */
export const isStreaming = (state: OnDemandState | undefined): boolean => streaming.includes(state)

export const isTimeout = (state: OnDemandState | undefined): boolean => timeouts.includes(state)

export const takesRequests = (state: OnDemandState | undefined): boolean => open.includes(state)

/** Whether this user may ever ask this camera, whatever it is doing now. Until its plan is known the cloud decides. */
export const isAskable = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'camera' &&
  supportsOnDemand(camera.model) &&
  camera.activationState === 'active' &&
  camera.simState === 'activated' &&
  (camera.hasSubscription || !camera.isPlanKnown || !hasPermission(camera, 'viewSubscription')) &&
  hasPermission(camera, 'requestOnDemand')

/** Tells the app by itself what it is doing, when it is asked. Who has switched requests off has nothing to tell. */
export const isFollowed = (camera: AppCameraModel): boolean =>
  (hasPermission(camera, 'requestOnDemand') || hasPermission(camera, 'requestLiveView')) &&
  camera.onDemandState !== 'off' &&
  deviceTypeOf(camera.model) !== 'feeder'

export interface OnDemandZones {
  readonly zones: readonly number[]
  /** All zones in one picture. */
  readonly panorama: OnDemandType | undefined
}

/** A camera that looks all around is asked for one of its zones, or for all. Others have none. */
export const onDemandZones = ({ model }: AppCameraModel): OnDemandZones | undefined =>
  is360Camera(model) ? { zones: [1, 2, 3, 4, 5, 6], panorama: 'photo360' } : undefined
