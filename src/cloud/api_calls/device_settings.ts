import * as z from 'zod/mini'
import {
  type DeviceSettingsAndAppliedState,
  DeviceSettingsErrorModel,
  DeviceSettingsResponseModel,
  ListValuesModel,
  mergeAppliedAndPendingSettings,
} from '../../models/camera/device_settings_from_server'
import {
  createListResponseSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  roundedDownNumberSchema,
} from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

type SettingsJson = Readonly<Record<string, unknown>>

/** Returns the request body for new settings. Their status is "Pending" until the device's next sync. */
const pending = (settings: SettingsJson, timestamp: number) => ({ settings, status: 'Pending', timestamp })

/** Loads the settings of a device. Resolves to undefined if the server has none. */
export const getDeviceSettings = (id: string) =>
  defineApiCall('GET', buildApiPath`/api/v2/device-management/devices/${id}/settings`, {
    responseSchema: z.pipe(
      createOptionalSchema(ListValuesModel),
      z.transform(response => mergeAppliedAndPendingSettings(response?.deviceSettings ?? [])),
    ),
  })

interface SentSettings {
  readonly settings: SettingsJson
  /**
   * Whether the server's current settings contain this change. If a response is lost, the app checks this instead of
   * sending the change again, which could overwrite a newer change from another phone.
   */
  readonly isThere: (current: DeviceSettingsAndAppliedState | undefined) => boolean
}

/** Changes some settings of a device. Those that are missing in `settings` keep their values. */
export const setDeviceSettings = (id: string, { settings, isThere }: SentSettings, nowMs: number) =>
  defineApiCall('PUT', buildApiPath`/api/v1/device-management/devices/${id}/settings`, {
    body: pending(settings, nowMs),
    ifOutcomeUnknown: async ask => isThere(await ask(getDeviceSettings(id))),
    keepalive: true,
  })

/** Resolves to the settings by device ID. Devices that the server doesn't return are missing. */
export const getSettingsOfMultipleDevices = (ids: readonly string[]) =>
  defineApiCall('POST', '/api/v2/device-management/devices/settings', {
    body: ids,
    isReadOnly: true,
    responseSchema: z.pipe(
      DeviceSettingsResponseModel,
      z.transform(
        ({ deviceSettings }) =>
          new Map(
            deviceSettings.map(each => [
              each.physicalDeviceIdentifier,
              mergeAppliedAndPendingSettings(each.deviceSettings),
            ]),
          ),
      ),
    ),
  })

/**
 * Changes settings of several devices. Resolves to the IDs of devices that rejected them, or to undefined if all were
 * applied but the response was lost.
 */
export const setSettingsOfMultipleDevices = (sent: ReadonlyMap<string, SentSettings>, nowMs: number) =>
  defineApiCall('PUT', '/api/v2/device-management/devices/settings', {
    body: Object.fromEntries([...sent].map(([id, { settings }]) => [id, pending(settings, nowMs)])),
    ifOutcomeUnknown: async ask => {
      const settingsById = await ask(getSettingsOfMultipleDevices([...sent.keys()]))
      return [...sent].every(([id, { isThere }]) => isThere(settingsById.get(id)))
    },
    responseSchema: z.pipe(
      createOptionalSchema(createListResponseSchema(DeviceSettingsErrorModel, 'refusing device')),
      z.transform(refusals => refusals?.map(({ physicalIdentifier }) => physicalIdentifier)),
    ),
  })

/** Capacity of a feeder's hopper in pounds, as its owner has entered it. */
export const getHopperSize = (cloudId: number) =>
  defineApiCall('GET', buildApiPath`/api/v1/feeder/calibration/${cloudId}`, {
    responseSchema: z.pipe(
      z.object({ hopperSize: createSchemaWithFallback(roundedDownNumberSchema, 0) }),
      z.transform(({ hopperSize }) => hopperSize || undefined),
    ),
  })

export const setHopperSize = (cloudId: number, pounds: number) =>
  defineApiCall('PATCH', buildApiPath`/api/v1/feeder/calibration/${cloudId}/hopper-size/${pounds}`, {
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })
