import { defineApiCall } from '../api_call'

/** Why a user has removed or paused a device. */
export interface OffboardingSurveyModel {
  readonly userId: number
  readonly physicalDeviceIdentifier: string
  readonly actionType: 'DeviceRemoval' | 'DeviceSuspension'
  readonly actionReason: number
}

export const sendCustomerMetrics = (answer: OffboardingSurveyModel) =>
  defineApiCall('POST', '/api/v1/customer-metrics', { body: { deviceTypeId: null, ...answer }, keepalive: true })
