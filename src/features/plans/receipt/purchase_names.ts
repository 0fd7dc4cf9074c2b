import { isCurrentPlan, isPlanUpgrade } from '../../../domain/plans/offered_plans'
import type { ReceiptData } from '../../../domain/plans/receipt'
import { formatMoney } from '../../../utils/money'
import type { LiveViewReceiptArgumentsModel, SubscriptionReceiptArgumentsModel } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/** Returns the name of a plan purchase for messages, such as "Unlimited + for Creek Crossing". */
export const getPlanPurchaseDisplayName = ({ plan, cameras }: SubscriptionReceiptArgumentsModel): string =>
  cameras.length === 1
    ? texts.planFor(plan.displayName, cameras[0]?.name ?? '')
    : texts.planForDevices(plan.displayName, cameras.length)

export const getLiveViewPurchaseDisplayName = ({ camera, liveViewAction }: LiveViewReceiptArgumentsModel): string =>
  texts[liveViewAction === 'activation' ? 'liveViewFor' : 'liveTimeFor'](camera.name)

/** Says which devices of a bundle keep their live view, and what it costs. Undefined if there are none. */
export function getLiveViewInBundleText(
  { cameras }: SubscriptionReceiptArgumentsModel,
  { liveViewInBundle, currencyCode }: ReceiptData,
): string | undefined {
  if (!liveViewInBundle) return undefined
  const { devices, monthlyPrice } = liveViewInBundle
  const names = cameras.filter(({ id }) => devices.includes(id)).map(({ name }) => name)
  return texts.liveViewInBundle(names, formatMoney(monthlyPrice, currencyCode))
}

/**
 * Start date of a smaller plan, which begins when the current plan ends. Undefined for plans that start immediately,
 * even if they are charged later. A bundle that the device joins starts immediately, even if it's smaller.
 */
export const getPlanDowngradeStartDate = (
  { plan, currentPlan }: SubscriptionReceiptArgumentsModel,
  { isPlanChargedNow, scheduledFeeDate, nextBillingDate }: ReceiptData,
): Temporal.PlainDate | undefined =>
  currentPlan && !isPlanChargedNow && !isCurrentPlan(plan, currentPlan) && !isPlanUpgrade(plan, currentPlan)
    ? (scheduledFeeDate ?? nextBillingDate)
    : undefined
