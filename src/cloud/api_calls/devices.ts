import * as z from 'zod/mini'
import { getMillisecondsSince } from '../../kernel/clock'
import { CameraModel } from '../../models/camera/camera_model'
import { DeviceStatusesModel } from '../../models/camera/device_status'
import {
  DeviceSyncErrorModel,
  type DeviceSyncModel,
  serializeDeviceSyncAction,
} from '../../models/camera/device_sync_model'
import { isPhotoOrVideoRequestPending, isTimeout } from '../../models/camera/photo_and_video_request_rules'
import {
  CameraStateModel,
  isVideoRequest,
  type OnDemandState,
  OnDemandType,
} from '../../models/camera/photo_and_video_request_state'
import { TroubleshootingDeviceStatusEnum, TroubleshootingTypeEnum } from '../../models/camera/troubleshooting'
import { createListResponseSchema, createOptionalSchema } from '../../models/json_schemas'
import { buildApiPath, createApiCall, paymentApiCallOptions } from '../api_call'

// `id` is a device's `physicalDeviceIdentifier`, `cloudId` its number on the server.

/** All devices of the user, including those shared by others. */
export const getCameras = () =>
  createApiCall('POST', '/api/v2/device-management/devices', {
    body: {},
    isReadOnly: true,
    responseSchema: createListResponseSchema(CameraModel, 'device'),
  })

/**
 * Loads devices by ID. Leaves out IDs that the server doesn't know. Rejects if a device can't be parsed: if it were
 * left out, it would seem to be deleted.
 */
export const getCamerasByIds = (ids: readonly string[]) =>
  createApiCall('POST', '/api/v2/device-management/devices', {
    body: { physicalDeviceIdentifier: ids },
    isReadOnly: true,
    responseSchema: z.array(CameraModel),
  })

/** Loads a device. Resolves to undefined if the server doesn't know it. */
export const getCameraById = (id: string) => ({
  ...getCamerasByIds([id]),
  responseSchema: z.pipe(
    z.array(CameraModel),
    z.transform(devices => devices[0]),
  ),
})

/** Progress of the latest request to each device, such as a photo on demand. */
export const getCameraStates = (ids: readonly string[]) =>
  createApiCall('GET', '/api/v2/device-management/devices/state', {
    query: { 'physicalDeviceIdentifier[]': ids },
    responseSchema: createListResponseSchema(CameraStateModel, 'device state'),
  })

/** Battery, signal, storage and so on of cameras and weather stations. For feeders, use `getFeederStatuses`. */
export const getCameraStatuses = (ids: readonly string[]) =>
  createApiCall('GET', '/api/v4/device-management/devices/status', {
    query: { 'physicalDeviceIdentifier[]': ids },
    responseSchema: DeviceStatusesModel,
  })

/** The day on which the device was set up, as an ISO string. */
export const getOnboardDate = (cloudId: number) =>
  createApiCall('GET', buildApiPath`/api/v1/device-management/device/${cloudId}/onboard-date`, {
    responseSchema: createOptionalSchema(z.string()),
  })

export const getIssues = (id: string, item: TroubleshootingTypeEnum) =>
  createApiCall('GET', '/api/v1/device-management/issues/check', {
    query: { physicalDeviceId: id, troubleshootingItem: TroubleshootingTypeEnum.toWire(item) },
    responseSchema: TroubleshootingDeviceStatusEnum.or('unknown'),
  })

/**
 * No camera delivers a photo in less time. So if a camera is idle within this time after a request, it hasn't received
 * the request.
 */
const minResponseMs = 10_000

/**
 * Requests a photo or video. With `force`, a video that exceeds the plan is bought. `former` is the camera's state
 * before the request.
 */
export const requestOnDemand = (id: string, type: OnDemandType, force: boolean, former?: OnDemandState) => {
  const askedAt = Date.now()
  const isForced = force && isVideoRequest(type)
  return createApiCall('POST', buildApiPath`/api/v1/device-management/iot/${id}/ondemand`, {
    body: { type: OnDemandType.toWire(type), force: isForced },
    ...(isForced && paymentApiCallOptions),
    keepalive: true,
    ifOutcomeUnknown: async ask => {
      const [state] = await ask(getCameraStates([id]))
      const current = state?.deviceState?.onDemandState
      const hasEnded = current === 'photoUploaded' || isTimeout(current)
      if (isPhotoOrVideoRequestPending(current) || (hasEnded && current !== former)) return true
      // After `minResponseMs`, an idle camera may have delivered the photo already, so the outcome is unclear. Don't
      // report a failure: the user would repeat the request, which could be charged again.
      return getMillisecondsSince(askedAt) < minResponseMs ? false : 'unclear'
    },
    alreadyAppliedCodes: ['ODStateNotSupported'],
  })
}

export const formatSd = (id: string) =>
  createApiCall('POST', buildApiPath`/api/v1/device-management/devices/${id}/sd-card-format`, {
    ifOutcomeUnknown: 'repeat',
  })

export const firmwareUpdate = (id: string) =>
  createApiCall('PATCH', '/api/v1/device-management/devices/firmware/update', {
    body: [id],
    ifOutcomeUnknown: 'repeat',
  })

/** Reports what the user did to devices, such as removing one. Resolves to the rejected actions. */
export const syncDevice = (actions: readonly DeviceSyncModel[]) =>
  createApiCall('PUT', '/api/v1/device-management/devices/sync', {
    body: actions.map(serializeDeviceSyncAction),
    ifOutcomeUnknown: 'repeat',
    keepalive: true,
    responseSchema: createListResponseSchema(DeviceSyncErrorModel, 'refused action'),
  })
