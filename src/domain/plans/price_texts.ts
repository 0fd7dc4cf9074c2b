import { defineTexts, pluralizeWithCount } from '../../kernel/texts'
import { type CameraPlanModel, getSharedBundlePrice } from '../../models/camera/camera_plan_model'
import { displayPrice, type PlanCardModel } from '../../models/plans/plan_card'
import { formatMoney } from '../../utils/money'
import { getMonthlyLiveViewPrice } from './plan_price_and_status'

export const priceTexts = defineTexts({
  free: 'Free',
  aMonth: (price: string) => `${price} a month`,
  aYear: (price: string) => `${price} a year`,
  together: (price: string, deviceCount: number) =>
    `${price} for ${pluralizeWithCount(deviceCount, 'device', 'devices')}`,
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
export function getPlanAndLiveViewPriceText(plan: CameraPlanModel, price: number): string {
  const liveView = getMonthlyLiveViewPrice(plan)
  if (liveView === undefined) return getPlanPriceText(plan, price)
  const andLiveView = plan.cameraPlan?.duration === 1 ? priceTexts.andLiveView : priceTexts.andLiveViewMonthly
  return getPlanPriceText(plan, price) + andLiveView(formatMoney(liveView, plan.currencyCode))
}

/** Like `getPlanPriceText`, for a plan that the user can buy. */
export function getPlanCardPriceText(card: PlanCardModel): string {
  const price = displayPrice(card)
  if (price === 0) return priceTexts.free
  return priceTexts[card.duration === 'annual' ? 'aYear' : 'aMonth'](formatMoney(price, card.currencyCode))
}
