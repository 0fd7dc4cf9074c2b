import { CameraPlanModel, ListedPlanModel } from '../../models/camera/camera_plan_model'
import { answeredList } from '../../models/json'
import { operation, path } from '../operation'

/** The plans that devices are on; those that only wait to be taken up again come along when asked for. */
export const getCamerasPlan = (ids: readonly string[], includeReactivations?: boolean) =>
  operation('GET', '/api/v4/subscription-management/camera-subscriptions', {
    query: { 'physicalDeviceIdentifiers[]': ids, includeReactivations },
    answer: answeredList(ListedPlanModel, 'plan'),
  })

export const getCameraPlanById = (id: string, includeReactivations: boolean) =>
  operation('GET', path`/api/v4/subscription-management/camera-subscriptions/${id}`, {
    query: { includeReactivations },
    answer: CameraPlanModel,
  })

/** The same with all that is known of them. */
export const getCameraPlans = (ids: readonly string[], includeReactivations: boolean) =>
  operation('GET', '/api/v4/subscription-management/camera-subscriptions', {
    query: { 'physicalDeviceIdentifiers[]': ids, includeReactivations },
    answer: answeredList(CameraPlanModel, 'plan'),
  })
