import { defineTexts } from '../../kernel/texts'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { displayPrice, type PlanCardModel } from '../../models/plans/plan_card'
import { formatMoney } from '../../utils/money'

export const priceTexts = defineTexts({
  free: 'Free',
  aMonth: (price: string) => `${price} a month`,
  aYear: (price: string) => `${price} a year`,
})

/** Price of a device's current plan: "$15 a month", "$48 a year". */
export function getPlanPriceText({ currencyCode, cameraPlan }: CameraPlanModel, price: number): string {
  const money = formatMoney(price, currencyCode)
  if (price === 0) return priceTexts.free
  const { duration = 1 } = cameraPlan ?? {}
  // Other billing periods aren't sold anymore and have no text.
  return duration === 12 ? priceTexts.aYear(money) : duration <= 1 ? priceTexts.aMonth(money) : money
}

/** Like `getPlanPriceText`, for a plan that the user can buy. */
export function getPlanCardPriceText(card: PlanCardModel): string {
  const price = displayPrice(card)
  if (price === 0) return priceTexts.free
  return priceTexts[card.duration === 'annual' ? 'aYear' : 'aMonth'](formatMoney(price, card.currencyCode))
}
