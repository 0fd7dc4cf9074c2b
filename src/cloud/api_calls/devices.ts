import * as z from 'zod/mini'
import { CameraModel } from '../../models/camera/camera_model'
import { CameraStateModel } from '../../models/camera/current_camera_activity'
import { DeviceStatusesModel } from '../../models/camera/device_status'
import {
  DeviceSyncErrorModel,
  type DeviceSyncModel,
  serializeDeviceSyncAction,
} from '../../models/camera/device_sync_model'
import { TroubleshootingDeviceStatusEnum, TroubleshootingTypeEnum } from '../../models/camera/troubleshooting'
import { createListResponseSchema, createOptionalSchema } from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

// `id` is a device's `physicalDeviceIdentifier`, `cloudId` its number on the server.

/** All devices of the user, including those shared by others. */
export const getCameras = () =>
  defineApiCall('POST', '/api/v2/device-management/devices', {
    body: {},
    isReadOnly: true,
    responseSchema: createListResponseSchema(CameraModel, 'device'),
  })

/**
 * Loads a device. Resolves to undefined if the user doesn't have it. Rejects if the device can't be parsed: otherwise,
 * it would seem to be deleted.
 */
export const getCameraById = (id: string) =>
  defineApiCall('POST', '/api/v2/device-management/devices', {
    body: { physicalDeviceIdentifier: [id] },
    isReadOnly: true,
    emptyListCodes: ['DeviceDoesNotExist', 'UserDoesNotHavePermissionToDevice'],
    responseSchema: z.pipe(
      z.array(CameraModel),
      z.transform(devices => devices[0]),
    ),
  })

/** Progress of the latest request to each device, such as a photo on demand. */
export const getCameraStates = (ids: readonly string[]) =>
  defineApiCall('GET', '/api/v2/device-management/devices/state', {
    query: { 'physicalDeviceIdentifier[]': ids },
    responseSchema: createListResponseSchema(CameraStateModel, 'device state'),
  })

/** Battery, signal, storage and so on of cameras and weather stations. For feeders, use `getFeederStatuses`. */
export const getCameraStatuses = (ids: readonly string[]) =>
  defineApiCall('GET', '/api/v4/device-management/devices/status', {
    query: { 'physicalDeviceIdentifier[]': ids },
    responseSchema: DeviceStatusesModel,
  })

/** The day on which the device was set up, as an ISO string. */
export const getOnboardDate = (cloudId: number) =>
  defineApiCall('GET', buildApiPath`/api/v1/device-management/device/${cloudId}/onboard-date`, {
    responseSchema: createOptionalSchema(z.string()),
  })

export const getIssues = (id: string, item: TroubleshootingTypeEnum) =>
  defineApiCall('GET', '/api/v1/device-management/issues/check', {
    query: { physicalDeviceId: id, troubleshootingItem: TroubleshootingTypeEnum.toWire(item) },
    responseSchema: TroubleshootingDeviceStatusEnum.or('unknown'),
  })

export const formatSd = (id: string) =>
  defineApiCall('POST', buildApiPath`/api/v1/device-management/devices/${id}/sd-card-format`, {
    ifOutcomeUnknown: 'repeat',
  })

/** Reports what the user did to devices, such as removing one. Resolves to the rejected actions. */
export const syncDevice = (actions: readonly DeviceSyncModel[]) =>
  defineApiCall('PUT', '/api/v1/device-management/devices/sync', {
    body: actions.map(serializeDeviceSyncAction),
    ifOutcomeUnknown: 'repeat',
    keepalive: true,
    responseSchema: createListResponseSchema(DeviceSyncErrorModel, 'refused action'),
  })
