import * as z from 'zod/mini'
import { ageMs } from '../../kernel/clock'
import { CameraModel } from '../../models/camera/camera_model'
import { ActiveChangedEventModel, ChangedEventModel } from '../../models/camera/changed_event'
import { DeviceStatusesModel } from '../../models/camera/device_status'
import { DeviceSyncErrorModel, type DeviceSyncModel, deviceSyncToJson } from '../../models/camera/device_sync_model'
import { CameraStateModel, isVideoRequest, type OnDemandState, OnDemandType } from '../../models/camera/on_demand'
import { isAwaited, isTimeout } from '../../models/camera/on_demand_offer'
import { TroubleshootingDeviceStatusEnum, TroubleshootingTypeEnum } from '../../models/camera/troubleshooting'
import { answeredList, optional } from '../../models/json'
import { charging, operation, path } from '../operation'

// A device's id is its physical identifier, unless it is called a cloud id.

/** All devices of the user, also those that others share. */
export const getCameras = () =>
  operation('POST', '/api/v2/device-management/devices', {
    body: {},
    isQuestion: true,
    answer: answeredList(CameraModel, 'device'),
  })

/** Those of them that the cloud knows. One that can't be read is a failure: it isn't gone. */
export const getSomeCameras = (ids: readonly string[]) =>
  operation('POST', '/api/v2/device-management/devices', {
    body: { physicalDeviceIdentifier: ids },
    isQuestion: true,
    answer: z.array(CameraModel),
  })

/** Undefined when the cloud doesn't know the device. */
export const getCameraById = (id: string) => ({
  ...getSomeCameras([id]),
  answer: z.pipe(
    z.array(CameraModel),
    z.transform(devices => devices[0]),
  ),
})

/** How far the devices' latest requests have come. */
export const getCameraStates = (ids: readonly string[]) =>
  operation('GET', '/api/v2/device-management/devices/state', {
    query: { 'physicalDeviceIdentifier[]': ids },
    answer: answeredList(CameraStateModel, 'device state'),
  })

/** How cameras and weather stations are doing; feeders have an operation of their own. */
export const getCameraStatuses = (ids: readonly string[]) =>
  operation('GET', '/api/v4/device-management/devices/status', {
    query: { 'physicalDeviceIdentifier[]': ids },
    answer: DeviceStatusesModel,
  })

/** What the devices report at present. */
export const getActiveChangedEvents = () =>
  operation('GET', '/api/v1/device-management/devices/active-status-changed-events', {
    answer: answeredList(ActiveChangedEventModel, "device's events"),
  })

/** Which events there are, and how long each stays. */
export const getChangedEvents = () =>
  operation('GET', '/api/v1/device-management/devices/status-changed-events', {
    answer: answeredList(ChangedEventModel, 'kind of event'),
  })

/** ISO text. */
export const getOnboardDate = (cloudId: number) =>
  operation('GET', path`/api/v1/device-management/device/${cloudId}/onboard-date`, { answer: optional(z.string()) })

export const getIssues = (id: string, item: TroubleshootingTypeEnum) =>
  operation('GET', '/api/v1/device-management/issues/check', {
    query: { physicalDeviceId: id, troubleshootingItem: TroubleshootingTypeEnum.toWire(item) },
    answer: TroubleshootingDeviceStatusEnum.or('unknown'),
  })

/** No camera has answered a request by then. */
const soonestAnswerMs = 10_000

/** Only videos can be forced. `former` is what the camera was at before. */
export const requestOnDemand = (id: string, type: OnDemandType, force: boolean, former?: OnDemandState) => {
  const askedAt = Date.now()
  const isForced = force && isVideoRequest(type)
  return operation('POST', path`/api/v1/device-management/iot/${id}/ondemand`, {
    body: { type: OnDemandType.toWire(type), force: isForced },
    ...(isForced && charging),
    outlivesPage: true,
    ifUnclear: async ask => {
      const [state] = await ask(getCameraStates([id]))
      const present = state?.deviceState?.onDemandState
      const hasEnded = present === 'photoUploaded' || isTimeout(present)
      if (isAwaited(present) || (hasEnded && present !== former)) return true
      // Later it may be at rest again with the work done, and charged.
      return ageMs(askedAt) < soonestAnswerMs ? false : 'unclear'
    },
    doneAlready: ['ODStateNotSupported'],
  })
}

export const formatSd = (id: string) =>
  operation('POST', path`/api/v1/device-management/devices/${id}/sd-card-format`, { ifUnclear: 'repeat' })

export const firmwareUpdate = (id: string) =>
  operation('PATCH', '/api/v1/device-management/devices/firmware/update', { body: [id], ifUnclear: 'repeat' })

/** Tells what the user did to devices. Answers what the cloud didn't accept. */
export const syncDevice = (actions: readonly DeviceSyncModel[]) =>
  operation('PUT', '/api/v1/device-management/devices/sync', {
    body: actions.map(deviceSyncToJson),
    ifUnclear: 'repeat',
    outlivesPage: true,
    answer: answeredList(DeviceSyncErrorModel, 'refused action'),
  })
