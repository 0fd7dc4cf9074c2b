import { hasLiveViewFeature } from '../../../models/camera/camera_plan_model'
import type { SubscriptionReceiptArgumentsModel } from '../plans_routes'

/** Whether the device has live view with its new plan: added with it, or kept from before. */
export const hasLiveViewWithNewPlan = ({
  featureExtensionAction,
  currentPlan,
}: SubscriptionReceiptArgumentsModel): boolean =>
  featureExtensionAction === 'enable' || (featureExtensionAction === undefined && hasLiveViewFeature(currentPlan))
