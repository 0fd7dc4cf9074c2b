import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import { formatMoney } from '../../../utils/money'
import { plansTexts as texts } from '../plans_texts'

/** "$15 a month", "$48 a year" */
export function planPriceText({ currencyCode, cameraPlan }: CameraPlanModel, price: number): string {
  const money = formatMoney(price, currencyCode)
  if (price === 0) return texts.free
  const { duration = 1 } = cameraPlan ?? {}
  // Of a period that nobody sells any more only the price is known.
  return duration === 12 ? texts.aYear(money) : duration <= 1 ? texts.aMonth(money) : money
}
