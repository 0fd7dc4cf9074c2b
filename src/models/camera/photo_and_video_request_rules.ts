import { isDeviceActivated } from './activation_state'
import { type AppCameraModel, isOverAnHourOld } from './app_camera_model'
import type { OnDemandState, OnDemandType } from './current_camera_activity'
import { hasPermission } from './device_access_rights'
import { deviceTypeOf, is360Camera, supportsOnDemand } from './device_kind'
import { hasRunningPlan } from './running_plan'

const waiting: readonly (OnDemandState | undefined)[] = ['photoRequested', 'videoRequested', 'photoConfirmed']
const timeouts: readonly (OnDemandState | undefined)[] = ['onDemandTimeout', 'photoRequestTimeout']
const streaming: readonly (OnDemandState | undefined)[] = ['streamRequested', 'streamStarted', 'streamStopRequested']
const open: readonly (OnDemandState | undefined)[] = [
  'onDemandEnabled',
  'photoUploaded',
  'streamFailed',
  'streamFinished',
  'streamRequestTimeout',
  // These states mean that the connection was lost or a request has timed out. The user can then send a new request.
  'disconnect',
  'photoRequestTimeout',
  'onDemandTimeout',
]

export const isPhotoOrVideoRequestPending = (state: OnDemandState | undefined): boolean => waiting.includes(state)

/** Whether somebody is watching a live view. Until it ends, the camera takes no other requests. */
export const isStreaming = (state: OnDemandState | undefined): boolean => streaming.includes(state)

export const isTimeout = (state: OnDemandState | undefined): boolean => timeouts.includes(state)

/**
 * Whether the camera can take a new request. If its state is outdated, for example because the phone has no connection,
 * the user may try: whatever the camera was doing has probably ended.
 */
export const isReadyForPhotoOrVideoRequest = ({
  onDemandState: state,
  activityReceivedAt,
}: Pick<AppCameraModel, 'onDemandState' | 'activityReceivedAt'>): boolean =>
  open.includes(state) || (state !== undefined && state !== 'off' && isOverAnHourOld(activityReceivedAt))

/** Whether this user can request photos from this camera at all, whatever its current state. */
export const canRequestPhotos = (camera: AppCameraModel): boolean =>
  deviceTypeOf(camera.model) === 'camera' &&
  supportsOnDemand(camera.model) &&
  isDeviceActivated(camera) &&
  hasRunningPlan(camera) &&
  hasPermission(camera, 'requestOnDemand')

/** Whether to poll the device's state. If the device doesn't accept requests, polling would be useless. */
export const shouldPollDeviceState = (camera: AppCameraModel): boolean =>
  (hasPermission(camera, 'requestOnDemand') || hasPermission(camera, 'requestLiveView')) &&
  camera.onDemandState !== 'off' &&
  deviceTypeOf(camera.model) !== 'feeder'

export interface PanoramaCameraPhotoDirections {
  readonly zones: readonly number[]
  /** The type of request for a panorama, which shows all directions. Undefined if the camera can't take one. */
  readonly panorama: OnDemandType | undefined
}

/** The directions in which a 360° camera can take a single photo, numbered from 1. Undefined for other cameras. */
export const getPanoramaCameraPhotoDirections = ({
  model,
}: AppCameraModel): PanoramaCameraPhotoDirections | undefined =>
  is360Camera(model) ? { zones: [1, 2, 3, 4, 5, 6], panorama: 'photo360' } : undefined
