import { hasLiveViewFeature } from '../../../models/camera/camera_plan_model'
import type { SubscriptionReceiptArgumentsModel } from '../plans_routes'

/** Whether the device will have live view with its new plan: either the user adds it now, or keeps it. */
export const hasLiveViewAfterPurchase = ({
  featureExtensionAction,
  currentPlan,
}: SubscriptionReceiptArgumentsModel): boolean =>
  featureExtensionAction === 'enable' || (featureExtensionAction === undefined && hasLiveViewFeature(currentPlan))
