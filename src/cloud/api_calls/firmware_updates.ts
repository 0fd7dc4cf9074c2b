import { FirmwareModel } from '../../models/camera/firmware_model'
import { createOptionalSchema } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

export const firmwareUpdate = (id: string) =>
  defineApiCall('PATCH', '/api/v1/device-management/devices/firmware/update', {
    body: [id],
    ifOutcomeUnknown: 'repeat',
  })

/** Resolves to the latest firmware for the device. Rejects if there is none. */
export const getFirmware = (deviceType: string, imei: string) =>
  defineApiCall('GET', '/api/v1/firmware-management/firmware/metadata/current', {
    query: { deviceType, imei },
    responseSchema: createOptionalSchema(FirmwareModel),
  })
