import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CardsUseCase } from '../../../domain/plans/cards_use_case'
import { promoCodeErrorOf, subscriptionsErrorOf } from '../../../domain/plans/plan_refusals'
import { type OpenPurchase, type Outcome, type PurchaseEnd, Purchases } from '../../../domain/plans/purchases'
import { isSamePrice, type ReceiptData } from '../../../domain/plans/receipt'
import { AppFailure } from '../../../kernel/failure'
import type { Get } from '../../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../../kernel/state'
import type { PromoCodeModel } from '../../../models/plans/promo_code_model'
import { pause } from '../../../utils/pause'
import type { ReceiptArgumentsModel } from '../plans_routes'
import { startsLaterOn } from './bought_plan'
import { type Checkout, type Choice, checkoutOf } from './checkout'
import { tellOfLoss } from './tell_of_purchase'

export const mostPackages = 10
const typingMs = 1000
const confirmedMs = 2600

interface ReceiptState extends Choice {
  readonly receipt: Loadable<ReceiptData>
  readonly hasAgreed: boolean
  /** `asking`: it was sent, and nobody knows yet whether it was paid. */
  readonly phase: 'choosing' | 'checking' | 'paying' | 'asking' | 'confirmed'
}

/** What came of a tap on the button that pays. */
export type Confirmation =
  | 'notAgreed'
  | 'noCard'
  | 'cardExpires'
  | 'priceChanged'
  | 'cardRefused'
  /** Nothing was charged, for a reason that is told by the error. */
  | { readonly refusal: unknown }
  | Outcome
  /** Nothing to charge here: the price is agreed to. */
  | 'agreed'

/** One purchase, from its price to its end. */
export class SubscriptionReceiptBloc {
  readonly #state = new BehaviorSubject<ReceiptState>({
    receipt: { status: 'loading' },
    card: undefined,
    planCode: undefined,
    laterCode: undefined,
    liveViewCode: undefined,
    packageCount: 1,
    hasAgreed: false,
    phase: 'choosing',
  })
  readonly #checkout: Checkout
  readonly #devices: readonly string[]
  #lastRequest = 0
  #typing: ReturnType<typeof setTimeout> | undefined
  #isClosed = false
  /** By the user, who may also want none. */
  #hasChosenCode = false

  constructor(
    private readonly get: Get,
    private readonly args: ReceiptArgumentsModel,
  ) {
    this.#checkout = checkoutOf(get, args)
    this.#devices = (args.kind === 'plan' ? args.cameras : [args.camera]).map(({ id }) => id)
  }

  get state(): Value<ReceiptState> {
    return this.#state
  }

  /** What has been confirmed stays as it is until it is paid, or isn't. */
  get isChoosing(): boolean {
    return this.#state.value.phase === 'choosing'
  }

  /** One that was sent before, perhaps by an app that was closed meanwhile. Nothing is paid again until its end is known. */
  get openPurchase(): OpenPurchase | undefined {
    return this.get(Purchases).openFor(this.#devices)
  }

  /** Card, codes and price. Also the way to try again. */
  async load(): Promise<void> {
    const { receipt, planCode } = this.#state.value
    // A code that the cloud has come to refuse would keep the price from ever coming.
    const isRefused = receipt.status === 'failed' && promoCodeErrorOf(receipt.error) !== undefined
    this.#change({ receipt: loading(receipt) })
    try {
      const [codes, cards] = await Promise.all([this.#checkout.codes(), this.get(CardsUseCase).getCards()])
      this.#change({
        ...codes,
        ...(this.#hasChosenCode && { planCode: isRefused ? undefined : planCode }),
        card: cards[0],
      })
      await this.#ask()
    } catch (error) {
      this.#change({ receipt: failed(AppFailure.from(error), this.#state.value.receipt) })
    }
  }

  agree(hasAgreed: boolean): void {
    this.#change({ hasAgreed })
  }

  async setCode(planCode: PromoCodeModel | undefined): Promise<void> {
    if (!this.isChoosing) return
    this.#hasChosenCode = true
    this.#change({ planCode })
    return this.#ask()
  }

  /** One that counts from a later charge on: the price stays as it is. */
  setLaterCode(laterCode: string): void {
    if (this.isChoosing) this.#change({ laterCode })
  }

  readonly removeCodes = (): void => {
    if (!this.isChoosing) return
    this.#change({ laterCode: undefined })
    if (this.#state.value.planCode) void this.setCode(undefined)
  }

  /** The counter answers at once; the price is asked for when it rests. */
  setPackageCount(packageCount: number): void {
    if (packageCount < 1 || packageCount > mostPackages || !this.isChoosing) return
    this.#change({ packageCount, receipt: loading(this.#state.value.receipt) })
    clearTimeout(this.#typing)
    this.#typing = setTimeout(() => void this.#ask(), typingMs)
  }

  /** After one was added: the newest is the one that pays. Says whether the price is still the one that was shown. */
  async reloadCards(): Promise<boolean> {
    const shown = this.#state.value.receipt.data
    const [card] = await this.get(CardsUseCase).getCards()
    this.#change({ card })
    await this.#ask()
    const { receipt } = this.#state.value
    return receipt.status === 'ready' && shown !== undefined && isSamePrice(shown, receipt.data)
  }

  /** Pays, if nothing speaks against it. A second tap does nothing, nor does one of a user who has gone back: undefined. */
  async confirm(): Promise<Confirmation | undefined> {
    const { hasAgreed, card, receipt } = this.#state.value
    if (this.#isClosed || !this.isChoosing || receipt.status !== 'ready') return undefined
    if (!card) return 'noCard'
    if (!hasAgreed) return 'notAgreed'
    if (card.isNearlyExpired) return 'cardExpires'
    this.#change({ phase: 'checking' })
    try {
      const present = await this.#checkout.price(this.#state.value)
      if (!isSamePrice(receipt.data, present)) {
        this.#change({ receipt: ready(present) })
        return 'priceChanged'
      }
      const payment = await this.#checkout.payment(this.#state.value, card)
      // On a slow line there is time to think better of it. From here on the page can't be left by going back.
      if (this.#isClosed) return undefined
      if (!payment) return 'agreed'
      this.#change({ phase: 'paying' })
      const { order, name, operation } = payment
      const { args } = this
      const startsOn = args.kind === 'plan' ? startsLaterOn(args, present)?.toString() : undefined
      const arrangement = { ...payment.arrangement, startsOn }
      const end = await this.#hear(this.get(Purchases).pay(order, name, operation, arrangement))
      return end.outcome === 'refused' ? confirmationOf(end.refusal) : end.outcome
    } catch (error) {
      const hasGoneBack = this.#isClosed && this.#state.value.phase === 'checking'
      return hasGoneBack ? undefined : confirmationOf(error)
    } finally {
      this.#change({ phase: 'choosing' })
    }
  }

  async settle(open: OpenPurchase): Promise<PurchaseEnd> {
    this.#change({ phase: 'asking' })
    try {
      return await this.#hear(this.get(Purchases).settle(open))
    } finally {
      this.#change({ phase: 'choosing' })
    }
  }

  /** Long enough to be read. */
  async showConfirmed(): Promise<void> {
    this.#change({ phase: 'confirmed' })
    await pause(confirmedMs)
  }

  dispose(): void {
    this.#isClosed = true
    clearTimeout(this.#typing)
  }

  /** What the user has lost by it comes before all else that follows. */
  async #hear(payment: Promise<PurchaseEnd>): Promise<PurchaseEnd> {
    const end = await payment
    if (end.loss) {
      this.#change({ phase: 'choosing' })
      await tellOfLoss(this.get, end.loss)
    }
    return end
  }

  /** Only the newest question counts: a late answer to an older one would show a price that isn't charged. */
  async #ask(): Promise<void> {
    const request = ++this.#lastRequest
    const isNewest = () => request === this.#lastRequest
    this.#change({ receipt: loading(this.#state.value.receipt) })
    try {
      const receipt = await this.#checkout.price(this.#state.value)
      if (isNewest()) this.#change({ receipt: ready(receipt) })
    } catch (error) {
      AppLogger.d(`Failed to get payment summary ${error}`)
      if (isNewest()) this.#change({ receipt: failed(AppFailure.from(error), this.#state.value.receipt) })
    }
  }

  #change(change: Partial<ReceiptState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}

function confirmationOf(error: unknown): Confirmation {
  if (promoCodeErrorOf(error)) return { refusal: error }
  const reason = subscriptionsErrorOf(error)
  if (reason === 'paymentCardIsInvalid') return 'cardRefused'
  if (reason === 'paymentCardNearlyExpired') return 'cardExpires'
  return { refusal: error }
}
