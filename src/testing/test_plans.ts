import { CameraPlanModel } from '../models/camera/camera_plan_model'
import { BasicCameraPlanModel } from '../models/plans/basic_camera_plan_model'

/** Creates the price of a plan for a billing period in months. */
export const createPlanPrice = (duration: number, price: number, more = {}) => ({
  duration,
  price,
  deviceSubscriptionType: ['SCOUT'],
  ...more,
})

/** Creates a plan that users can buy. */
export const createPlan = (id: number, prices: readonly object[], more = {}) =>
  BasicCameraPlanModel.parse({ id, name: `${id}`, displayName: `${id}`, prices, ...more })

/** Creates the subscription of a device to a plan. */
export const createSubscription = (plan: BasicCameraPlanModel, duration: number, more = {}) =>
  CameraPlanModel.parse({
    basicPlan: plan,
    finalPrice: 8,
    cameraPlan: { basicSubscriptionId: plan.id, duration, ...more },
  })
