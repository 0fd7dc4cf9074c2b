import { CameraPlanModel, ListedPlanModel } from '../../models/camera/camera_plan_model'
import { responseListOf } from '../../models/json'
import { operation, path } from '../operation'

/** Current plans of devices. `includeReactivations` adds paused ones. */
export const getCamerasPlan = (ids: readonly string[], includeReactivations?: boolean) =>
  operation('GET', '/api/v4/subscription-management/camera-subscriptions', {
    query: { 'physicalDeviceIdentifiers[]': ids, includeReactivations },
    responseSchema: responseListOf(ListedPlanModel, 'plan'),
  })

export const getCameraPlanById = (id: string, includeReactivations: boolean) =>
  operation('GET', path`/api/v4/subscription-management/camera-subscriptions/${id}`, {
    query: { includeReactivations },
    responseSchema: CameraPlanModel,
  })

/** Like `getCamerasPlan`, with all details. */
export const getCameraPlans = (ids: readonly string[], includeReactivations: boolean) =>
  operation('GET', '/api/v4/subscription-management/camera-subscriptions', {
    query: { 'physicalDeviceIdentifiers[]': ids, includeReactivations },
    responseSchema: responseListOf(CameraPlanModel, 'plan'),
  })
