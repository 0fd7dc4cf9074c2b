import { defineTexts, pluralizeWithCount } from '../../kernel/texts'
import { type CameraPlanModel, getSharedBundlePrice } from '../../models/camera/camera_plan_model'
import { buildPlanCardModel, displayPrice, type PlanCardModel } from '../../models/plans/plan_card'
import { formatMoney } from '../../utils/money'
import { getAdditionalBundleDevicePrice } from './bundle_price'
import { getBillingPeriodPrice, getMonthlyLiveViewPrice, isPlanAboutToChange } from './plan_price_and_status'

export const priceTexts = defineTexts({
  free: 'Free',
  aMonth: (price: string) => `${price} a month`,
  aYear: (price: string) => `${price} a year`,
  together: (price: string, deviceCount: number) =>
    `${price} for ${pluralizeWithCount(deviceCount, 'device', 'devices')}`,
  andAdditionalDevices: (price: string) => `, ${price} for each additional one`,
  andLiveView: (price: string) => `, live view ${price}`,
  andLiveViewMonthly: (price: string) => `, live view ${price} a month`,
})

/** Price of a device's current plan: "$15 a month", "$48 a year", "$21 a month for 3 devices". */
export function getPlanPriceText(plan: CameraPlanModel, price: number): string {
  const { currencyCode, cameraPlan } = plan
  const money = formatMoney(price, currencyCode)
  if (price === 0) return priceTexts.free
  const { duration = 1 } = cameraPlan ?? {}
  // Other billing periods aren't sold anymore and have no text.
  const text = duration === 12 ? priceTexts.aYear(money) : duration <= 1 ? priceTexts.aMonth(money) : money
  const bundle = getSharedBundlePrice(plan)
  return bundle ? priceTexts.together(text, bundle.basicCountOfCameraSubscriptionInBundle) : text
}

/**
 * Like `getPlanPriceText`, followed by the price of the device's live view, if it has any: "$15 a month, live view $5".
 */
export const getPlanAndLiveViewPriceText = (plan: CameraPlanModel, price: number): string =>
  getPlanPriceText(plan, price) + getLiveViewPriceText(plan)

function getLiveViewPriceText(plan: CameraPlanModel): string {
  const liveView = getMonthlyLiveViewPrice(plan)
  if (liveView === undefined) return ''
  const andLiveView = plan.cameraPlan?.duration === 1 ? priceTexts.andLiveView : priceTexts.andLiveViewMonthly
  return andLiveView(formatMoney(liveView, plan.currencyCode))
}

/**
 * Price of a plan if its planned pause is canceled. What this adds to the price of a bundle depends on which of its
 * devices run, so the text contains all prices of the bundle: "$21 a month for 3 devices, $7 for each additional one".
 * Undefined if the plan is free, or if its price is unknown or will change.
 */
export function getPriceTextWithoutPause(plan: CameraPlanModel, category: string): string | undefined {
  const price = getBillingPeriodPrice(plan, category)
  if (!price || isPlanAboutToChange(plan)) return undefined
  const bundle =
    getSharedBundlePrice(plan) &&
    plan.basicPlan &&
    buildPlanCardModel(plan.basicPlan, category, plan.cameraPlan?.duration)
  const additional = bundle && getAdditionalBundleDevicePrice(bundle)
  const andAdditionalDevices = additional
    ? priceTexts.andAdditionalDevices(formatMoney(additional, plan.currencyCode))
    : ''
  return getPlanPriceText(plan, price) + andAdditionalDevices + getLiveViewPriceText(plan)
}

/** Like `getPlanPriceText`, for a plan that the user can buy. */
export function getPlanCardPriceText(card: PlanCardModel): string {
  const price = displayPrice(card)
  if (price === 0) return priceTexts.free
  return priceTexts[card.duration === 'annual' ? 'aYear' : 'aMonth'](formatMoney(price, card.currencyCode))
}
