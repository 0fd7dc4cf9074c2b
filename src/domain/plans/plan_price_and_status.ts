import type { ActivationState } from '../../models/camera/activation_state'
import type { AppCameraModel } from '../../models/camera/app_camera_model'
import {
  type CameraPlanModel,
  getPlanCatalogPrice,
  getSharedBundlePrice,
  hasLiveViewFeature,
  priceForPeriod,
  transmissionFor,
} from '../../models/camera/camera_plan_model'
import { deviceTypeOf } from '../../models/camera/device_kind'
import type { Model } from '../../models/camera/product_model_and_device_type'
import { liveViewFeature } from '../../models/plans/basic_camera_plan_model'
import { calculatePriceWithVat, getPlanFeaturePrice } from '../../models/plans/plan_card'
import { getBillingDateFromEpochMs, getDaysUntilDate, getTodayInUtc } from '../../utils/billing_dates'
import { getShareOfBundlePrice } from './bundle_price'

// Derives what users need to know from a device's plan: its price, its next charge, and whether it continues.

interface PlanOfDevice {
  readonly plan: CameraPlanModel
  readonly category: string
}

/**
 * Total that a card is charged for the plans on a date. Undefined if nothing is due, or if the price may change by
 * then: the device switches to another plan, or a promo code applies.
 */
export function getAmountDueOnDate(
  day: Temporal.PlainDate,
  cardId: string | undefined,
  plans: readonly PlanOfDevice[],
): number | undefined {
  let sum = 0
  for (const { plan, category } of plans) {
    const { cardInfo } = plan.cameraPlan ?? {}
    if (cardInfo && cardInfo.cardId !== cardId) continue
    if (getPlanRenewalStatus(plan).day?.equals(day) && isPlanRenewed(plan)) {
      const price = getSharedBundlePrice(plan)
        ? getShareOfBundlePrice(plan, category, countOlderInBundle(plan, plans)) * (plan.cameraPlan?.duration || 1)
        : getBillingPeriodPrice(plan, category)
      if (price === undefined || isPlanAboutToChange(plan) || plan.delayedAppliedPromoCodes.length > 0) return undefined
      sum += price
    }
    if (isLiveViewDueOnDate(day, plan)) sum += getMonthlyLiveViewPrice(plan) ?? 0
  }
  return sum || undefined
}

/** Whether live view is charged on a date: every month until the plan changes or pauses, also with an annual plan. */
function isLiveViewDueOnDate(day: Temporal.PlainDate, plan: CameraPlanModel): boolean {
  const { kind, day: end } = getPlanRenewalStatus(plan)
  // Since it was loaded, the plan has been renewed or has ended. What's due after that isn't known yet.
  if (end && getDaysUntilDate(end, day) < 0) return false
  const next = getPlanLimitResetDate(plan) ?? end
  const isPlanActive = kind === 'runs' || (kind !== 'unpaid' && end !== undefined && !end.equals(day))
  return isPlanActive && getMonthlyDatesUntil(day).some(date => next?.equals(date))
}

/** Number of devices that were in the device's bundle before it and stay there. */
const countOlderInBundle = (plan: CameraPlanModel, plans: readonly PlanOfDevice[]): number =>
  plans
    .map(other => other.plan)
    .filter(other => other.basicPlan?.id === plan.basicPlan?.id && getSharedBundlePrice(other) && isPlanRenewed(other))
    .sort((one, other) => startOf(one) - startOf(other))
    .indexOf(plan)

const startOf = ({ cameraPlan }: CameraPlanModel): number => cameraPlan?.subscriptionUnixDatetime ?? 0

/** Whether a charge follows the current billing period, for this plan or for the one that it changes to. */
export function isPlanRenewed(plan: CameraPlanModel): boolean {
  const { kind } = getPlanRenewalStatus(plan)
  return kind === 'runs' || kind === 'changes'
}

/**
 * Price of one billing period, including VAT. For a device that shares the price of a bundle, it's the price of the
 * whole bundle.
 */
export function getBillingPeriodPrice(plan: CameraPlanModel, category: string): number | undefined {
  const price = priceForPeriod(plan)
  const entry = getPlanCatalogPrice(plan, category)
  return price === undefined || !entry ? price : calculatePriceWithVat(price, plan.cameraPlan?.duration || 1, entry)
}

/** Monthly price of the device's live view, also with an annual plan. Undefined without live view. */
export function getMonthlyLiveViewPrice(plan: CameraPlanModel): number | undefined {
  const feature = liveViewFeature(plan.basicPlan)
  return feature && hasLiveViewFeature(plan) ? getPlanFeaturePrice(feature) : undefined
}

/**
 * What happens to a plan next: it `runs` on; it `changes` into another plan; it `pauses`; it is already `paused`; or it
 * is `unpaid`. `day` is the date of the next charge or change.
 */
export interface PlanOutlook {
  readonly kind: 'runs' | 'changes' | 'pauses' | 'paused' | 'unpaid'
  readonly day: Temporal.PlainDate | undefined
  /** End of the pause. Undefined if the owner resumes the plan manually. */
  readonly resumesOn: Temporal.PlainDate | undefined
}

export function getPlanRenewalStatus({ cameraPlan }: CameraPlanModel): PlanOutlook {
  const day = getBillingDateFromEpochMs(cameraPlan?.expirationDate)
  const resumesOn = getBillingDateFromEpochMs(cameraPlan?.resumeOnDate)
  switch (cameraPlan?.status) {
    case 'activeNotPaid':
      return { kind: 'unpaid', day, resumesOn: undefined }
    case 'reactivation':
      return {
        kind: 'paused',
        day: undefined,
        resumesOn: getBillingDateFromEpochMs(cameraPlan.subscriptionUnixDatetime),
      }
    case 'downgradingActive':
      return { kind: 'changes', day, resumesOn: undefined }
    case 'expiringActive':
    case 'suspendingActive':
      return { kind: 'pauses', day, resumesOn }
    default:
      return {
        kind: 'runs',
        day: getBillingDateFromEpochMs(cameraPlan?.expirationDate ?? cameraPlan?.nextBillingDate),
        resumesOn,
      }
  }
}

/** Whether the device will switch to another plan or billing period. */
export function isPlanAboutToChange(plan: CameraPlanModel): boolean {
  const { basicSubscriptionId: planId, duration } = plan.cameraPlan ?? {}
  const { prolongationBasicSubscriptionId: nextPlanId = planId, prolongationDuration: nextDuration = duration } =
    plan.cameraPlan ?? {}
  return nextPlanId !== planId || nextDuration !== duration || getPlanRenewalStatus(plan).kind === 'changes'
}

/**
 * Returns which limit of a camera's plan is used up: photos or videos. Ignores videos if the camera hasn't sent any,
 * since some plans don't include videos.
 */
export function getExhaustedPlanLimit(plan: CameraPlanModel, model: Model): 'photos' | 'videos' | undefined {
  if (deviceTypeOf(model) !== 'camera') return undefined
  if (transmissionFor(plan, 'image')?.leftLimit === 0) return 'photos'
  const video = transmissionFor(plan, 'video')
  return video?.leftLimit === 0 && (video.used ?? 0) > 0 ? 'videos' : undefined
}

const deactivatedStates: readonly ActivationState[] = ['suspended', 'detached', 'unknown']
const activeStates: readonly ActivationState[] = ['active', 'timeoutOnboarding']

/**
 * Returns whether a device is active, judging by its setup and its plan. A plan that will end or pause is active until
 * then.
 */
export function getDevicePlanStatus(
  { activationState }: Pick<AppCameraModel, 'activationState'>,
  plan: CameraPlanModel | undefined,
): 'active' | 'inactive' | 'deactivated' {
  if (deactivatedStates.includes(activationState)) return 'deactivated'
  const status = plan?.cameraPlan?.status
  if (!activeStates.includes(activationState) || !status) return 'inactive'
  return status === 'reactivation' || status === 'unknown' ? 'deactivated' : 'active'
}

/**
 * The date on which the plan's photo and live view limits are reset. Live view is charged on this date.
 *
 * The server only sends a number of days, rounded up or down. So if the date is a day off the plan's next charge, or
 * off the same day of an earlier month, it's corrected: with an annual plan, the limits are reset each month, too.
 */
export function getPlanLimitResetDate(plan: CameraPlanModel): Temporal.PlainDate | undefined {
  const days = plan.cameraPlan?.daysTillLimitReset
  // Ignore an absurdly high number, with which `add` would throw.
  if (days === undefined || days > 366) return undefined
  const estimate = getTodayInUtc().add({ days })
  const { day } = getPlanRenewalStatus(plan)
  const monthlyDates = day ? getMonthlyDatesUntil(day) : []
  return monthlyDates.find(date => Math.abs(getDaysUntilDate(date, estimate)) <= 1) ?? estimate
}

/** The date, and the same day of the eleven months before it. */
const getMonthlyDatesUntil = (date: Temporal.PlainDate): readonly Temporal.PlainDate[] =>
  Array.from({ length: 12 }, (_, months) => date.subtract({ months }))

/** Date of the next live view charge if it comes before the plan's charge, change or pause, as with annual plans. */
export function getDateOfSeparateLiveViewCharge(plan: CameraPlanModel): Temporal.PlainDate | undefined {
  const { kind, day } = getPlanRenewalStatus(plan)
  const reset = getPlanLimitResetDate(plan)
  const isEarlier = kind !== 'unpaid' && day && reset && getDaysUntilDate(day, reset) > 0
  return isEarlier && getMonthlyLiveViewPrice(plan) ? reset : undefined
}
