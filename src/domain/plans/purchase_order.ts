import * as z from 'zod/mini'
import { type CameraPlanModel, hasLiveViewFeature } from '../../models/camera/camera_plan_model'
import { definePaymentRecord } from './pending_payment_store'

/**
 * A single video that exceeds the plan. Its price may be 0: if the plan has videos left, the server uses one of them.
 */
const SingleVideo = z.object({
  /** The gallery item whose full video is ordered. Undefined if the camera records a new video. */
  item: z.optional(z.object({ imageGuid: z.string(), deviceId: z.number(), oldApi: z.boolean() })),
  /**
   * For a new video: the camera's `onDemandState` before the order. The state "photoUploaded" may come from an earlier
   * request. So it only proves that the order was accepted if the state was a different one before.
   */
  previousState: z.optional(z.string()),
})
export type SingleVideo = z.infer<typeof SingleVideo>

/**
 * What was ordered. If the response to the payment is lost, the app compares the order with the devices' current plans
 * to find out whether it was paid.
 */
const PurchaseOrder = z.object({
  devices: z.array(z.string()),
  planId: z.optional(z.number()),
  /** Billing period of the plan. */
  months: z.optional(z.number()),
  hasLiveView: z.optional(z.boolean()),
  /** Only set if live view minutes are bought: the plan's total seconds of live view after the purchase. */
  liveViewSeconds: z.optional(z.number()),
  /** If additional videos are bought: the total number of additional videos after the purchase. */
  transmissions: z.optional(z.number()),
  /**
   * The total of minutes or videos before the purchase. Only a higher total afterwards proves that the purchase was
   * paid.
   */
  former: z.optional(z.number()),
  video: z.optional(SingleVideo),
})
export type PurchaseOrder = z.infer<typeof PurchaseOrder>

/** Data for the steps before and after the payment, such as removing live view or redeeming a promo code. */
const OptionalPurchaseDetails = z.object({
  /**
   * The feature ID of live view, if the user gives up live view for the new plan. Live view is removed before the
   * payment, and restored if nothing is charged.
   */
  endsLiveView: z.optional(z.number()),
  /** Promo code for a later charge. It is redeemed after the payment, since it needs the new plan. */
  laterCode: z.optional(z.string()),
  /** ISO date on which a smaller plan starts. */
  startsOn: z.optional(z.string()),
  /** Whether nothing is charged now, for example because of a promo code. */
  isFree: z.optional(z.boolean()),
})
export type OptionalPurchaseDetails = z.infer<typeof OptionalPurchaseDetails>

/** A purchase whose result isn't known yet. */
const PendingPurchase = z.object({
  ...OptionalPurchaseDetails.shape,
  order: PurchaseOrder,
  /**
   * The purchase's name in messages to the user, such as "Unlimited + for Creek Crossing" for a plan and its device.
   */
  name: z.string(),
  at: z.number(),
})
export type PendingPurchase = z.infer<typeof PendingPurchase>

export const pendingPurchases = definePaymentRecord('purchases', PendingPurchase)

/** Whether one of the orders has to wait for the result of the other: the user could pay for the same thing twice. */
export function areOrdersInConflict(one: PurchaseOrder, other: PurchaseOrder): boolean {
  const isSameDevice = one.devices.some(device => other.devices.includes(device))
  if (one.video && other.video) return isSameDevice && one.video.item?.imageGuid === other.video.item?.imageGuid
  if (one.video || other.video) return false
  // All devices share the additional videos. So only one purchase of videos can be pending at a time, not one for each
  // device.
  return isSameDevice || (one.transmissions !== undefined && other.transmissions !== undefined)
}

/**
 * The result of a purchase:
 * - `paid`: the order was paid.
 * - `paidMore`: more was paid than the user has ordered, such as the same videos twice.
 * - `notPaid`: the order wasn't paid.
 * - `untraceable`: the server no longer shows whether the order was paid.
 */
export type PurchaseOutcome = 'paid' | 'paidMore' | 'notPaid' | 'untraceable'

/**
 * Determines from the device's plan whether a purchase was paid. `untraceable`: the number of videos or live view
 * minutes hasn't increased, but some of them may have been used since the purchase.
 */
export function inferPurchaseOutcomeFromPlan(order: PurchaseOrder, plan: CameraPlanModel | undefined): PurchaseOutcome {
  if (!plan) return 'notPaid'
  const { planId, months, hasLiveView, liveViewSeconds, transmissions } = order
  const subscription = plan.cameraPlan
  // The purchased plan can be the current or the next plan: a smaller plan only starts when the current plan ends.
  const isOnPlan = subscription?.basicSubscriptionId === planId && subscription?.duration === months
  const isNextPlan =
    subscription?.prolongationBasicSubscriptionId === planId &&
    (subscription?.prolongationDuration ?? months) === months
  if (planId !== undefined && (subscription?.status === 'reactivation' || !(isOnPlan || isNextPlan))) return 'notPaid'
  if (hasLiveView && !(plan.liveViewEnabled && hasLiveViewFeature(plan))) return 'notPaid'
  const orderedTotal = transmissions ?? liveViewSeconds
  if (orderedTotal === undefined) return 'paid'
  const currentTotal = (transmissions === undefined ? plan.liveViewDuration : plan.additionalTransmissions) ?? 0
  if (currentTotal <= (order.former ?? orderedTotal - 1)) return 'untraceable'
  return transmissions !== undefined && currentTotal > transmissions ? 'paidMore' : 'paid'
}
