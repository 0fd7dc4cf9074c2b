import * as z from 'zod/mini'
import { getBillingDateFromEpochMs, getDaysUntilDate, getTodayInUtc } from '../../utils/billing_dates'
import { createOptionalSchema, createSchemaWithFallback, roundedDownNumberSchema } from '../json_schemas'
import { liveViewFeature } from '../plans/basic_camera_plan_model'
import { type CameraPlanInfoModel, type CameraPlanSummaryModel, SubscriptionStatus } from './camera_plan_model'

const lowLiveViewSeconds = 600

/** A device's live view allowance and the state of its plan. Durations are in seconds. */
export const AppCameraSubscriptionModel = z.object({
  liveViewDuration: createOptionalSchema(roundedDownNumberSchema),
  liveViewDurationUsed: createOptionalSchema(roundedDownNumberSchema),
  freeLiveViewRemainingTime: createOptionalSchema(roundedDownNumberSchema),
  liveViewEnabled: createSchemaWithFallback(z.boolean(), false),
  liveViewFirmwareMinVersion: createOptionalSchema(z.string()),
  /** Whether live view is available for the plan, even if it wasn't bought. */
  liveViewSupported: createSchemaWithFallback(z.boolean(), false),
  liveViewSubscriptionEnabled: createSchemaWithFallback(z.boolean(), false),
  subscriptionStatus: SubscriptionStatus.optional,
  /** Length of the billing period in months. */
  duration: createOptionalSchema(roundedDownNumberSchema),
  /** The day on which the subscription will be paused, as midnight in UTC. Undefined if no pause is planned. */
  endDate: createOptionalSchema(roundedDownNumberSchema),
})
export type AppCameraSubscriptionModel = z.infer<typeof AppCameraSubscriptionModel>

/**
 * Creates the subscription data of a device from its plan. `category` is the type of device, which determines the
 * firmware that live view needs.
 */
export function createCameraSubscriptionFromPlan(
  plan: CameraPlanSummaryModel,
  category: string | undefined,
): AppCameraSubscriptionModel {
  const liveView = liveViewFeature(plan.basicPlan)
  const compatibility = liveView?.firmwareCompatibilities?.find(({ deviceType }) => deviceType === category)
  return {
    liveViewDuration: plan.liveViewDuration,
    liveViewDurationUsed: plan.liveViewDurationUsed,
    freeLiveViewRemainingTime: plan.freeLiveViewRemainingTime,
    liveViewEnabled: plan.liveViewEnabled ?? false,
    liveViewFirmwareMinVersion: compatibility?.minFirmwareVersion,
    liveViewSupported: liveView !== undefined,
    liveViewSubscriptionEnabled:
      liveView !== undefined && plan.featureExtensionSubscription.includes(liveView.featureId),
    subscriptionStatus: plan.cameraPlan?.status,
    duration: plan.cameraPlan?.duration,
    endDate: endOf(plan.cameraPlan),
  }
}

function endOf(plan: CameraPlanInfoModel | undefined): number | undefined {
  const willPause = plan?.status === 'expiringActive' || plan?.status === 'suspendingActive'
  return willPause ? plan.expirationDate : undefined
}

export const getLiveViewSecondsLeftInPlan = (subscription: AppCameraSubscriptionModel): number =>
  Math.max(0, (subscription.liveViewDuration ?? 0) - (subscription.liveViewDurationUsed ?? 0))

/**
 * Whether live view ends with the current month, because it was canceled or the plan pauses then. An annual plan may
 * pause months later, and live view gets new minutes each month until then.
 */
export function isLiveViewEnding({
  endDate,
  liveViewSupported,
  liveViewSubscriptionEnabled,
}: AppCameraSubscriptionModel): boolean {
  const isLastMonth =
    endDate !== undefined && getDaysUntilDate(getBillingDateFromEpochMs(endDate), getTodayInUtc()) <= 31
  return isLastMonth || (liveViewSupported && !liveViewSubscriptionEnabled)
}

export const isLiveViewTimeLow = (subscription: AppCameraSubscriptionModel | undefined): boolean =>
  subscription?.liveViewSubscriptionEnabled === true && getLiveViewSecondsLeftInPlan(subscription) <= lowLiveViewSeconds
