import type { ReceiptData } from '../../../domain/plans/receipt'
import { getPlanFeaturePrice } from '../../../models/plans/plan_card'
import type { PromoCodeModel } from '../../../models/plans/promo_code_model'
import type { ReceiptArgumentsModel } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/** Part of what is charged today. Discounts are negative. */
interface ReceiptLine {
  readonly key: string
  readonly label: string
  readonly amount: number
}

/**
 * Divides today's charge among what is bought and the discounts. The lines add up to the total. `liveViewCode` is a
 * promo code that pays for the first month of live view.
 */
export function getReceiptLines(
  args: ReceiptArgumentsModel,
  receipt: ReceiptData,
  liveViewCode: PromoCodeModel | undefined,
): readonly ReceiptLine[] {
  const { total, devicePaymentDetails: devices = [], isPlanChargedNow } = receipt
  // Discounts on a plan that starts later reduce a later charge.
  const { partialFeeDiscount: credit = 0, promoCodeAmount: promo = 0 }: Partial<ReceiptData> =
    args.kind === 'plan' && !isPlanChargedNow ? {} : receipt
  const liveView = liveViewLines(args, receipt, liveViewCode)
  const rest = total + credit + promo - liveView.reduce((sum, { amount }) => sum + amount, 0)
  const bought = (): readonly ReceiptLine[] => {
    if (args.kind !== 'plan') return [{ key: 'bought', label: texts.withLiveView, amount: rest }]
    if (!isPlanChargedNow) return []
    if (devices.length < 2) return [{ key: 'plan', label: args.plan.displayName, amount: rest }]
    return devices.map(({ physicalDeviceId: id = '', amount }) => {
      const name = args.cameras.find(camera => camera.id === id)?.name
      return { key: id, label: name ?? id, amount }
    })
  }
  return [
    ...bought(),
    ...liveView,
    ...(credit ? [{ key: 'credit', label: texts.restOfPlan, amount: -credit }] : []),
    ...(promo ? [{ key: 'promo', label: texts.promoCodeOf(receipt.promoCode ?? ''), amount: -promo }] : []),
  ]
}

/** Lines for live view that is added together with a plan. */
function liveViewLines(
  args: ReceiptArgumentsModel,
  { total, liveViewPrice, isPlanChargedNow }: ReceiptData,
  code: PromoCodeModel | undefined,
): readonly ReceiptLine[] {
  if (args.kind !== 'plan' || args.featureExtensionAction !== 'enable' || !args.plan.liveView) return []
  const price = liveViewPrice ?? getPlanFeaturePrice(args.plan.liveView)
  const amount = code || isPlanChargedNow ? price : total
  const line = { key: 'liveView', label: texts.liveViewEachMonth, amount }
  return code ? [line, { key: 'liveViewCode', label: texts.promoCodeOf(code.code ?? ''), amount: -amount }] : [line]
}
