import * as z from 'zod/mini'
import {
  DeviceSettingsErrorModel,
  DeviceSettingsResponseModel,
  type DeviceValues,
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

/** What a device gets. */
interface SentSettings {
  readonly settings: SettingsJson
  /**
   * Tells by what the cloud has now whether it was sent before. It isn't just sent again: somebody else may have changed
   * something meanwhile.
   */
  readonly isThere: (told: DeviceValues | undefined) => boolean
}

/** A key that isn't sent leaves the device as it is. */
export const setDeviceSettings = (id: string, { settings, isThere }: SentSettings, nowMs: number) =>
  operation('PUT', path`/api/v1/device-management/devices/${id}/settings`, {
    body: pending(settings, nowMs),
    ifUnclear: async ask => isThere(await ask(getDeviceSettings(id))),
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

/** Answers the ids of the devices that refused. Undefined when all have taken them and the answer got lost. */
export const setSettingsOfDevices = (sent: ReadonlyMap<string, SentSettings>, nowMs: number) =>
  operation('PUT', '/api/v2/device-management/devices/settings', {
    body: Object.fromEntries([...sent].map(([id, { settings }]) => [id, pending(settings, nowMs)])),
    ifUnclear: async ask => {
      const told = await ask(getSettingsOfDevices([...sent.keys()]))
      return [...sent].every(([id, { isThere }]) => isThere(told.get(id)))
    },
    answer: z.pipe(
      optional(answeredList(DeviceSettingsErrorModel, 'refusing device')),
      z.transform(refusals => refusals?.map(({ physicalIdentifier }) => physicalIdentifier)),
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
