import { promoCodeErrorOf } from '../../../domain/plans/plan_errors'
import type { FailedFollowUp, PendingPurchase, SettledPurchase } from '../../../domain/plans/purchases'
import { ContactInfo } from '../../../domain/session/contact_info'
import { Feedback } from '../../../kernel/feedback'
import { type Get, homeScoped } from '../../../kernel/scope'
import { billingDayOf, formatBillingDay } from '../../../utils/billing_days'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { plansTexts as texts } from '../plans_texts'

/**
 * Shows important messages about payments. Several pages may wait for the same purchase, so a message that is already
 * open isn't shown twice.
 */
export class PurchaseNotices {
  static readonly provided = homeScoped(get => new PurchaseNotices(get(Feedback)))

  readonly #openDialogs = new Map<string, Promise<unknown>>()

  constructor(private readonly feedback: Pick<Feedback, 'dialog'>) {}

  /**
   * Resolves when the user has dismissed the message. Callers must wait for that before they close their page, which
   * would close the message, too.
   */
  async show(title: string, message: string): Promise<void> {
    const existing = this.#openDialogs.get(message)
    const dialog = existing ?? this.feedback.dialog(NoticeDialog, { title, message }, { closesOnOutsideTap: false })
    this.#openDialogs.set(message, dialog)
    await dialog
    this.#openDialogs.delete(message)
  }
}

/** Reports the outcome of a purchase to a user who has left its page. */
export async function showPurchaseOutcome(
  get: Get,
  outcome: SettledPurchase['outcome'],
  { name, startsOn }: Pick<PendingPurchase, 'name' | 'startsOn'>,
): Promise<void> {
  const feedback = get(Feedback)
  const day = billingDayOf(startsOn)
  if (outcome === 'paidMore') return showDoublePayment(get)
  if (outcome === 'untraceable') {
    return get(PurchaseNotices).show(texts.untraceable.title, texts.untraceable.message(name))
  }
  if (outcome === 'paid') {
    const done = day ? texts.startsOnDay(name, formatBillingDay(day)) : texts.paidLater(name)
    feedback.showMessage(done, { type: 'successful' })
  } else feedback.showMessage(texts.notPaidLater(name), { type: 'error', force: true })
}

export const showDoublePayment = (get: Get): Promise<void> =>
  get(PurchaseNotices).show(texts.paidMore.title, texts.paidMore.message(ContactInfo.email))

export async function showFailedFollowUp(get: Get, loss: FailedFollowUp): Promise<void> {
  const reason = loss.kind === 'code' ? promoCodeErrorOf(loss.error) : undefined
  const { title, message } = texts.lost[loss.kind]
  await get(PurchaseNotices).show(
    title,
    reason && reason !== 'delayedApplying' ? texts.promoCodeError[reason] : message,
  )
}
