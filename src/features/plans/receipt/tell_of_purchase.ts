import { promoCodeErrorOf } from '../../../domain/plans/plan_refusals'
import type { Loss, OpenPurchase, PurchaseEnd } from '../../../domain/plans/purchases'
import { ContactInfo } from '../../../domain/session/contact_info'
import { Feedback } from '../../../kernel/feedback'
import type { Get } from '../../../kernel/scope'
import { billingDayOf, formatBillingDay } from '../../../utils/billing_days'
import { NoticeDialog } from '../../../widgets/frames/question_dialog'
import { plansTexts as texts } from '../plans_texts'

/** The user is elsewhere by now. */
export function tellOfPurchase(
  get: Get,
  outcome: PurchaseEnd['outcome'],
  { name, startsOn }: Pick<OpenPurchase, 'name' | 'startsOn'>,
): void {
  const feedback = get(Feedback)
  const day = billingDayOf(startsOn)
  if (outcome === 'paidMore') void tellOfDouble(get)
  else if (outcome === 'paid') {
    const done = day ? texts.startsOnDay(name, formatBillingDay(day)) : texts.paidLater(name)
    feedback.showMessage(done, { type: 'successful' })
  } else if (outcome === 'untraceable') feedback.showMessage(texts.untraceable(name), { type: 'error', force: true })
  else feedback.showMessage(texts.notPaidLater(name), { type: 'error', force: true })
}

/** Money is at stake: it stays until it has been read. */
export async function tellOfDouble(get: Get): Promise<void> {
  const { title, message } = texts.paidMore
  await get(Feedback).dialog(NoticeDialog, { title, message: message(ContactInfo.email) }, { closesOnTapBeside: false })
}

/** It waits to be read, whatever else is said of the purchase. */
export async function tellOfLoss(get: Get, loss: Loss): Promise<void> {
  const reason = loss.kind === 'code' ? promoCodeErrorOf(loss.error) : undefined
  const why = reason && reason !== 'delayedApplying' ? texts.promoCodeError[reason] : texts.lost.code.message
  const notice = loss.kind === 'code' ? { ...texts.lost.code, message: why } : texts.lost.liveView
  await get(Feedback).dialog(NoticeDialog, notice, { closesOnTapBeside: false })
}
