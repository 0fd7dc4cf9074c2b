import * as z from 'zod/mini'
import {
  DeviceSettingsErrorModel,
  DeviceSettingsResponseModel,
  foldValues,
  ListValuesModel,
} from '../../models/camera/device_settings'
import { FirmwareModel } from '../../models/camera/firmware_model'
import { answeredList, optional, whole, withDefault } from '../../models/json'
import { operation, path } from '../operation'

type SettingsJson = Readonly<Record<string, unknown>>

/** What is sent waits in the cloud until the device asks for it. */
const pending = (settings: SettingsJson, timestamp: number) => ({ settings, status: 'Pending', timestamp })

/** Undefined when the cloud has none for the device. */
export const getDeviceSettings = (id: string) =>
  operation('GET', path`/api/v2/device-management/devices/${id}/settings`, {
    answer: z.pipe(
      optional(ListValuesModel),
      z.transform(answer => foldValues(answer?.deviceSettings ?? [])),
    ),
  })

/** A key that isn't sent leaves the device as it is. */
export const setDeviceSettings = (id: string, settings: SettingsJson, nowMs = Date.now()) =>
  operation('PUT', path`/api/v1/device-management/devices/${id}/settings`, {
    body: pending(settings, nowMs),
    ifUnclear: 'repeat',
    outlivesPage: true,
  })

/** By the devices' ids. One that the cloud doesn't tell of is missing. */
export const getSettingsOfDevices = (ids: readonly string[]) =>
  operation('POST', '/api/v2/device-management/devices/settings', {
    body: ids,
    isQuestion: true,
    answer: z.pipe(
      DeviceSettingsResponseModel,
      z.transform(
        ({ deviceSettings }) =>
          new Map(deviceSettings.map(each => [each.physicalDeviceIdentifier, foldValues(each.deviceSettings)])),
      ),
    ),
  })

/** Answers the ids of the devices that refused. */
export const setSettingsOfDevices = (settings: ReadonlyMap<string, SettingsJson>, nowMs = Date.now()) =>
  operation('PUT', '/api/v2/device-management/devices/settings', {
    body: Object.fromEntries([...settings].map(([id, each]) => [id, pending(each, nowMs)])),
    ifUnclear: 'repeat',
    answer: z.pipe(
      optional(answeredList(DeviceSettingsErrorModel, 'refusing device')),
      z.transform(refusals => refusals?.map(({ physicalIdentifier }) => physicalIdentifier) ?? []),
    ),
  })

/** The newest firmware for the device. Refused when there is none. */
export const getFirmware = (deviceType: string, imei: string) =>
  operation('GET', '/api/v1/firmware-management/firmware/metadata/current', {
    query: { deviceType, imei },
    answer: optional(FirmwareModel),
  })

/** How much a feeder holds, in pounds, as its owner has told it. */
export const getHopperSize = (cloudId: number) =>
  operation('GET', path`/api/v1/feeder/calibration/${cloudId}`, {
    answer: z.pipe(
      z.object({ hopperSize: withDefault(whole, 0) }),
      z.transform(({ hopperSize }) => hopperSize || undefined),
    ),
  })

export const setHopperSize = (cloudId: number, pounds: number) =>
  operation('PATCH', path`/api/v1/feeder/calibration/${cloudId}/hopper-size/${pounds}`, {
    outlivesPage: true,
    ifUnclear: 'repeat',
  })
