import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { CardsUseCase } from '../../../domain/plans/payment_cards_use_case'
import { getPromoCodeErrorCode, getSubscriptionErrorCode } from '../../../domain/plans/plan_errors'
import type { PendingPurchase, PurchaseOrder, PurchaseOutcome } from '../../../domain/plans/purchase_order'
import { type FinalPurchaseResult, PurchaseProcessor, type UnsentReason } from '../../../domain/plans/purchases'
import { areReceiptChargesEqual, type ReceiptData } from '../../../domain/plans/receipt'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import type { DependencyGetter } from '../../../kernel/scope'
import { ServerData } from '../../../kernel/server_data'
import type { ObservableValue } from '../../../kernel/state'
import type { PromoCodeModel } from '../../../models/plans/promo_code_model'
import { waitMilliseconds } from '../../../utils/wait_milliseconds'
import type { ReceiptArgumentsModel } from '../plans_routes'
import { type CheckoutOperations, createCheckoutOperations, type SelectedPurchaseOptions } from './checkout'
import { getPlanDowngradeStartDate } from './purchase_names'
import { PurchaseNoticePresenter } from './purchase_notices'

export const maxVideoPackageCount = 10
const priceDelayMs = 1000
const confirmedMs = 2600
/** The user pays what they have seen, so nothing on the receipt may change by itself. */
const freshForMs = Number.POSITIVE_INFINITY

interface ReceiptState extends SelectedPurchaseOptions {
  readonly hasAgreed: boolean
  /**
   * `checking`: the app checks whether the price is still the one that is shown. `waiting`: the app waits for the result
   * of an earlier purchase.
   */
  readonly phase: 'choosing' | 'checking' | 'paying' | 'waiting' | 'confirmed'
}

export type PaymentAttemptResult =
  | 'notAgreed'
  | 'noCard'
  | 'cardExpires'
  | 'priceChanged'
  | 'cardRefused'
  /** Nothing was charged. `refusal` is the error. */
  | { readonly refusal: unknown }
  | PurchaseOutcome
  /**
   * The user has agreed to the price of a single photo or video. The server charges this price when the app requests
   * the photo or video again.
   */
  | 'agreed'
  | UnsentReason

/** State of the page where the user pays: price, payment card, promo codes, and the phase of the payment. */
export class SubscriptionReceiptBloc {
  static readonly make = (args: ReceiptArgumentsModel) => (get: DependencyGetter) => {
    const services = {
      cloud: get(CloudProvider),
      plans: get(DevicePlansStore),
      subscriptions: get(SubscriptionsUseCase),
    }
    return new SubscriptionReceiptBloc(
      createCheckoutOperations(services, args),
      get(PurchaseProcessor),
      get(CardsUseCase),
      get(PurchaseNoticePresenter),
      args,
    )
  }

  readonly #state = new BehaviorSubject<ReceiptState>({
    card: undefined,
    planCode: undefined,
    laterCode: undefined,
    liveViewCode: undefined,
    packageCount: 1,
    hasAgreed: false,
    phase: 'choosing',
  })
  /** The price of the current choices. Nothing can be paid before it's ready. */
  readonly receipt = new ServerData(signal => this.#loadPrice(signal), {
    freshForMs,
    onError: failure => AppLogger.d(`Failed to get payment summary ${failure}`),
  })
  /** Updates the payment card in `state`. */
  readonly #card = new ServerData(signal => this.#loadCard(signal), { freshForMs })
  /** Updates the promo codes in `state` that apply automatically. */
  readonly #codes = new ServerData(signal => this.#loadCodes(signal), { freshForMs })
  /** Resolves when the user has stopped tapping the counter for a moment. */
  #countSettled: Promise<void> = Promise.resolve()
  #isClosed = false
  /**
   * Whether the user has entered or removed a promo code. If so, a code that would apply automatically doesn't
   * replace the user's choice.
   */
  #hasChosenCode = false

  constructor(
    private readonly checkout: CheckoutOperations,
    private readonly purchases: Pick<PurchaseProcessor, 'findConflict' | 'load' | 'pay' | 'waitForOutcome'>,
    private readonly cards: Pick<CardsUseCase, 'getCards'>,
    private readonly notices: Pick<PurchaseNoticePresenter, 'showErrorAfterPayment'>,
    private readonly args: ReceiptArgumentsModel,
  ) {}

  get state(): ObservableValue<ReceiptState> {
    return this.#state
  }

  /** Whether the user can still change the purchase. False from the confirmation until the result. */
  get isEditable(): boolean {
    return this.#state.value.phase === 'choosing'
  }

  /** An earlier purchase with an unknown result. It blocks this one, even after a restart. */
  get pendingPurchase(): PendingPurchase | undefined {
    const order = getOrderToCompare(this.args)
    return order && this.purchases.findConflict(order)
  }

  /** Like `pendingPurchase`, but first reads the purchases that are stored on the phone. */
  async loadPendingPurchase(): Promise<PendingPurchase | undefined> {
    await this.purchases.load()
    return this.pendingPurchase
  }

  /** Loads payment card, promo codes and price again. */
  async reload(): Promise<void> {
    const { value } = this.receipt
    // Remove a promo code that the server has refused. Otherwise, every request for the price would fail again.
    if (value.status === 'failed' && getPromoCodeErrorCode(value.error)) this.#change({ planCode: undefined })
    void this.#codes.reload()
    void this.#card.reload()
    await this.receipt.reload()
  }

  agree(hasAgreed: boolean): void {
    this.#change({ hasAgreed })
  }

  async setCode(planCode: PromoCodeModel | undefined): Promise<void> {
    if (!this.isEditable) return
    this.#hasChosenCode = true
    this.#change({ planCode })
    await this.receipt.reload()
  }

  /** Sets a promo code that only applies to a later charge. The price doesn't change. */
  setLaterCode(laterCode: string): void {
    if (this.isEditable) this.#change({ laterCode })
  }

  readonly removeCodes = (): void => {
    if (!this.isEditable) return
    this.#change({ laterCode: undefined })
    if (this.#state.value.planCode) void this.setCode(undefined)
  }

  /** Changes the number of packages. Loads the new price only when the user has stopped tapping for a moment. */
  setPackageCount(packageCount: number): void {
    if (packageCount < 1 || packageCount > maxVideoPackageCount || !this.isEditable) return
    this.#change({ packageCount })
    this.#countSettled = waitMilliseconds(priceDelayMs)
    void this.receipt.reload()
  }

  /**
   * Reloads the payment cards, selects the newest one and updates the price. Resolves to whether the price is still
   * the one that was shown. Undefined if it couldn't be loaded: `receipt` contains the failure.
   */
  async reloadCards(): Promise<boolean | undefined> {
    const shown = this.receipt.value.data
    void this.#card.reload()
    const receipt = await this.receipt.reload()
    if (receipt.status === 'failed') return undefined
    return shown !== undefined && areReceiptChargesEqual(shown, receipt.data)
  }

  /**
   * Checks that the user has agreed to the terms and that the price is unchanged, then pays. Undefined if a purchase is
   * already in progress, the card or the price isn't loaded, or the user has gone back.
   */
  async confirm(): Promise<PaymentAttemptResult | undefined> {
    const { hasAgreed, card } = this.#state.value
    const receipt = this.receipt.value
    if (this.#isClosed || !this.isEditable || receipt.status !== 'ready') return undefined
    if (!card) return 'noCard'
    if (!hasAgreed) return 'notAgreed'
    if (card.isNearlyExpired) return 'cardExpires'
    // During a slow request, the user may have gone back or changed the payment card.
    const isOutdated = () => this.#isClosed || this.receipt.value !== receipt
    this.#change({ phase: 'checking' })
    try {
      const current = await this.checkout.price(this.#state.value)
      if (isOutdated()) return undefined
      if (!areReceiptChargesEqual(receipt.data, current)) {
        this.receipt.set(current)
        return 'priceChanged'
      }
      const payment = await this.checkout.payment(this.#state.value, card)
      if (isOutdated()) return undefined
      if (!payment) return 'agreed'
      // From here on, the page can't be closed by going back.
      this.#change({ phase: 'paying' })
      const { order, name, apiCall } = payment
      const { args } = this
      const startsOn = args.kind === 'plan' ? getPlanDowngradeStartDate(args, current)?.toString() : undefined
      const extras = { ...payment.extras, startsOn, isFree: current.total === 0 }
      const result = await this.#waitForResult(this.purchases.pay(order, name, apiCall, extras))
      return result.outcome === 'refused' ? getResultOfFailedPayment(result.refusal) : result.outcome
    } catch (error) {
      const hasGoneBack = this.#isClosed && this.#state.value.phase === 'checking'
      return hasGoneBack ? undefined : getResultOfFailedPayment(error)
    } finally {
      this.#change({ phase: 'choosing' })
    }
  }

  async waitForOutcome(open: PendingPurchase): Promise<FinalPurchaseResult> {
    this.#change({ phase: 'waiting' })
    try {
      return await this.#waitForResult(this.purchases.waitForOutcome(open))
    } finally {
      this.#change({ phase: 'choosing' })
    }
  }

  /** Shows the confirmation long enough to be read. */
  async showConfirmed(): Promise<void> {
    this.#change({ phase: 'confirmed' })
    await waitMilliseconds(confirmedMs)
  }

  dispose(): void {
    this.#isClosed = true
    for (const data of [this.receipt, this.#card, this.#codes]) data.dispose()
  }

  /** Waits for the result. If a part of the purchase failed, tells the user first. */
  async #waitForResult(payment: Promise<FinalPurchaseResult>): Promise<FinalPurchaseResult> {
    const result = await payment
    if (result.failedFollowUp) {
      this.#change({ phase: 'choosing' })
      await this.notices.showErrorAfterPayment(result.failedFollowUp)
    }
    return result
  }

  async #loadCard(signal: AbortSignal): Promise<void> {
    const [card] = await this.cards.getCards(signal)
    signal.throwIfAborted()
    this.#change({ card })
  }

  async #loadCodes(signal: AbortSignal): Promise<void> {
    // Don't offer to pay before it's known whether the user has already paid.
    const [codes] = await Promise.all([this.checkout.codes(), this.purchases.load()])
    signal.throwIfAborted()
    // The user may have entered or removed a promo code in the meantime.
    const { planCode } = this.#state.value
    this.#change({ ...codes, ...(this.#hasChosenCode && { planCode }) })
  }

  async #loadPrice(signal: AbortSignal): Promise<ReceiptData> {
    const [card, codes] = await Promise.all([this.#card.load(), this.#codes.load(), this.#countSettled])
    if (card.status === 'failed') throw card.error
    if (codes.status === 'failed') throw codes.error
    signal.throwIfAborted()
    return this.checkout.price(this.#state.value)
  }

  #change(change: Partial<ReceiptState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}

/**
 * Returns the part of the order that shows whether an earlier purchase blocks this one. Undefined for the full version
 * of a video: its request button is hidden while it's being paid.
 */
function getOrderToCompare(args: ReceiptArgumentsModel): PurchaseOrder | undefined {
  if (args.kind === 'plan') return { devices: args.cameras.map(({ id }) => id) }
  const devices = [args.camera.id]
  if (args.kind === 'item') return args.itemType === 'odVideo' ? { devices, video: {} } : undefined
  return args.kind === 'package' ? { devices, transmissions: 0 } : { devices }
}

function getResultOfFailedPayment(error: unknown): PaymentAttemptResult {
  const reason = getSubscriptionErrorCode(error)
  if (reason === 'paymentCardIsInvalid') return 'cardRefused'
  if (reason === 'paymentCardNearlyExpired') return 'cardExpires'
  return { refusal: error }
}
