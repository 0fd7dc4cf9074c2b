import { SimInformationModel } from '../../models/camera/sim_information'
import { buildApiPath, defineApiCall } from '../api_call'

/**
 * Loads whether a device has two SIM cards, and the device's type. The device may have no owner yet. Rejects if no
 * device has this IMEI.
 */
export const getSimSupport = (imei: string) =>
  defineApiCall('GET', buildApiPath`/api/v1/device-management/device/${imei}/type`, {
    responseSchema: SimInformationModel,
  })

/** Type and SIM cards of a device, even if it has no owner yet. Rejects if no device has this IMEI. */
export const getSimInformation = (imei: string) =>
  defineApiCall('GET', buildApiPath`/api/v2/device-management/device/${imei}/type`, {
    responseSchema: SimInformationModel,
  })
