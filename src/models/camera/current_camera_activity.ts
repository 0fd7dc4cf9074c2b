import * as z from 'zod/mini'
import { createOptionalSchema, defineServerEnum, roundedDownNumberSchema } from '../json_schemas'

/** Types of photos and videos that can be requested from a camera. */
export const OnDemandType = defineServerEnum({
  photo: 'Photo',
  video: 'Video',
  photo360: 'Panorama360Photo',
  photo180: 'Panorama180Photo',
  photoZone1: 'PhotoZone1',
  photoZone2: 'PhotoZone2',
  photoZone3: 'PhotoZone3',
  photoZone4: 'PhotoZone4',
  photoZone5: 'PhotoZone5',
  photoZone6: 'PhotoZone6',
  videoZone1: 'VideoZone1',
  videoZone2: 'VideoZone2',
  videoZone3: 'VideoZone3',
  videoZone4: 'VideoZone4',
  videoZone5: 'VideoZone5',
  videoZone6: 'VideoZone6',
})
export type OnDemandType = (typeof OnDemandType.members)[number]

export const isVideoRequest = (type: OnDemandType): boolean => type.startsWith('video')

/**
 * Progress of the latest photo, video or live view that was requested from a device. `off`: the device accepts no
 * requests.
 */
export const OnDemandState = defineServerEnum({
  off: 'Off',
  onDemandPending: 'OnDemandPending',
  onDemandRequested: 'OnDemandRequested',
  onDemandTimeout: 'OnDemandRequestTimedOut',
  onDemandEnabled: 'OnDemandEnabled',
  photoRequested: 'PhotoRequested',
  photoRequestTimeout: 'PhotoRequestTimeout',
  photoConfirmed: 'PhotoRequestConfirmed',
  photoUploaded: 'PhotoUploaded',
  disconnect: 'CameraDisconnected',
  videoRequested: 'VideoRequested',
  streamFailed: 'StreamFailed',
  streamStarted: 'StreamStarted',
  streamFinished: 'StreamFinished',
  streamRequested: 'StreamRequested',
  streamStopRequested: 'StreamStopRequested',
  streamRequestTimeout: 'StreamRequestTimeout',
})
export type OnDemandState = (typeof OnDemandState.members)[number]

export const OnDemandStateError = defineServerEnum({
  lowBatteryDay: 'LowBattDay',
  lowBatteryNight: 'LowBattNight',
  kvsError: 'KVSError',
  runOutOfMinutes: 'RunOutOfMinutes',
  unknownError: 'UnknownError',
  none: 'None',
  streamFinishTimeOut: 'StreamFinishTimeOut',
  streamRequestedTimeOut: 'StreamRequestedTimeOut',
  kvsInit: 'KVSiniterr',
  sourceErr: 'Sourceerr',
  cameraBusy: 'Camerabusy',
  sessionTimeout: 'Sessiontimeout',
  cameraDisconnected: 'CameraDisconnected',
})
export type OnDemandStateError = (typeof OnDemandStateError.members)[number]

export const isLowBatteryError = (error: OnDemandStateError | undefined): boolean =>
  error === 'lowBatteryDay' || error === 'lowBatteryNight'

export const CameraDeviceStateModel = z.object({
  /**
   * Progress of the latest request to the device. Undefined until something was requested from the device. An unknown
   * value is treated as `off`.
   */
  onDemandState: OnDemandState.optionalOr('off'),
  onDemandError: OnDemandStateError.or('none'),
  newPhotoCounter: createOptionalSchema(roundedDownNumberSchema),
})
export type CameraDeviceStateModel = z.infer<typeof CameraDeviceStateModel>

/** State of a device while it handles a request, such as taking a photo. The app polls this state. */
export const CameraStateModel = z.object({
  /** A single identifier, despite its name. */
  physicalDeviceIdentifiers: z.string(),
  deviceState: createOptionalSchema(CameraDeviceStateModel),
})
export type CameraStateModel = z.infer<typeof CameraStateModel>
