import { getPromoCodeErrorCode } from '../../../domain/plans/plan_errors'
import type { PendingPurchase } from '../../../domain/plans/purchase_order'
import type { FailedStepAfterPayment, FinalPurchaseResult } from '../../../domain/plans/purchases'
import { ContactInfo } from '../../../domain/session/contact_info'
import { Feedback } from '../../../kernel/feedback'
import { provideWhileSignedIn } from '../../../kernel/scope'
import { formatBillingDate, parseBillingDate } from '../../../utils/billing_dates'
import { NoticeDialog } from '../../../widgets/frames/confirmation_dialog'
import { plansTexts as texts } from '../plans_texts'

/** The properties of a purchase that messages about it mention. */
export type DescribedPurchase = Pick<PendingPurchase, 'name' | 'startsOn' | 'isFree'> &
  Partial<Pick<PendingPurchase, 'order'>>

/**
 * Shows messages about payments. Several pages may wait for the same purchase, so an important message that is already
 * open isn't shown twice.
 */
export class PurchaseNoticePresenter {
  static readonly provided = provideWhileSignedIn(get => new PurchaseNoticePresenter(get(Feedback)))

  readonly #openDialogs = new Map<string, Promise<unknown>>()

  constructor(private readonly feedback: Pick<Feedback, 'dialog' | 'showMessage'>) {}

  /** Reports the outcome of a purchase to a user who has left its page. */
  async showOutcome(
    outcome: FinalPurchaseResult['outcome'],
    { name, startsOn, isFree, order }: DescribedPurchase,
  ): Promise<void> {
    const { feedback } = this
    const day = parseBillingDate(startsOn)
    if (outcome === 'paidMore') return this.showPaidTwice()
    if (outcome === 'untraceable') return this.#show(texts.untraceable.title, texts.untraceable.message(name))
    if (outcome === 'paid') {
      // A single video may have cost nothing.
      const done = texts[order?.video ? 'ordered' : isFree ? 'active' : 'paidLater'](name)
      feedback.showMessage(day ? texts.startsOnDay(name, formatBillingDate(day)) : done, {
        type: 'successful',
        staysForFullTime: true,
      })
    } else if (outcome === 'otherPayment' || outcome === 'notStored') {
      feedback.showMessage(texts[outcome], { type: 'error', force: true })
    } else {
      feedback.showMessage(texts[isFree ? 'notActivated' : 'notPaidLater'](name), {
        type: 'error',
        force: true,
        staysForFullTime: true,
      })
    }
  }

  showPaidTwice(): Promise<void> {
    return this.#show(texts.paidMore.title, texts.paidMore.message(ContactInfo.email))
  }

  async showErrorAfterPayment(step: FailedStepAfterPayment): Promise<void> {
    const reason = step.kind === 'code' ? getPromoCodeErrorCode(step.error) : undefined
    const { title, message } = texts.lost[step.kind]
    await this.#show(title, reason && reason !== 'delayedApplying' ? texts.promoCodeError[reason] : message)
  }

  /**
   * Resolves when the user has dismissed the message. Callers must wait for that before they close their page, which
   * would close the message, too.
   */
  async #show(title: string, message: string): Promise<void> {
    const existing = this.#openDialogs.get(message)
    const dialog = existing ?? this.feedback.dialog(NoticeDialog, { title, message }, { closesOnOutsideTap: false })
    this.#openDialogs.set(message, dialog)
    await dialog
    this.#openDialogs.delete(message)
  }
}
