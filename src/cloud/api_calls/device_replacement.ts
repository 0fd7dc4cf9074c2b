/*
 * Builds the API calls for replacing a device by another: listing replaceable devices, loading the
 * record of a replacement and choosing what is transferred. A record is addressed by its numeric
 * ID, the transfer flags by the pair of old and new device.
 */
import { CameraModel } from '../../models/camera/camera_model'
import { DeviceReplacementRecord, type DeviceReplacementStepResults } from '../../models/camera/device_replacement'
import { createListResponseSchema } from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

const replacements = '/api/v1/device-management/devices/replacement'

export interface OldAndNewDeviceIds {
  readonly newDevice: string
  readonly oldDevice: string
}

/**
 * Named fields keep the two string IDs from being swapped: `{ newDevice: 'B', oldDevice: 'A' }`
 * gives A as the old identifier and B as the new one.
 */
const pairQuery = ({ newDevice, oldDevice }: OldAndNewDeviceIds) => ({
  oldPhysicalDeviceIdentifier: oldDevice,
  newPhysicalDeviceIdentifier: newDevice,
})

export const getReplaceableDevices = () =>
  defineApiCall('GET', '/api/v1/device-management/devices/replaceable', {
    responseSchema: createListResponseSchema(CameraModel, 'device'),
  })

export const getDeviceReplacement = (id: number) =>
  defineApiCall('GET', `${replacements}${buildApiPath`/${id}`}`, { responseSchema: DeviceReplacementRecord })

/** Selects what is transferred from the old device to the new one. Missing flags keep their values. */
export const setReplacementTransferFlags = (pair: OldAndNewDeviceIds, flags: DeviceReplacementStepResults) =>
  defineApiCall('PUT', `${replacements}/transfer-flags`, {
    query: pairQuery(pair),
    body: flags,
    ifOutcomeUnknown: 'repeat',
  })
