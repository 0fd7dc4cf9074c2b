import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { ServerData } from '../../kernel/server_data'
import type { ObservableValue } from '../../kernel/state'
import type { CardModel } from '../../models/plans/payment_card_model'
import { isSameMoney } from '../../utils/money'
import { CamerasBloc } from '../devices/cameras_bloc'
import { waitForCardChargeResult } from './charge_result'
import { DevicePlansStore } from './device_plans'
import { CardsUseCase, getDefaultPaymentCard } from './payment_cards_use_case'
import { definePaymentRecord, PendingPaymentStore } from './pending_payment_store'

interface Debt {
  readonly isOwed: boolean
  /**
   * Whether all devices are stopped until the debt is paid. If false, only devices with an unpaid bill of their own are
   * stopped.
   */
  readonly stopsAllDevices: boolean
  /** Total of all unpaid bills, which are paid together. Undefined if unknown. */
  readonly amount: number | undefined
  /** The card that is charged unless the user chooses another one. Only loaded if something is owed. */
  readonly card: CardModel | undefined
}

/** A payment that was sent and whose result isn't known yet. */
const PendingDebtPayment = z.object({
  at: z.number(),
  /** IDs of the devices that had an unpaid bill. */
  devices: z.array(z.string()),
})
type PendingDebtPayment = z.infer<typeof PendingDebtPayment>

/** There is at most one for each user, since all bills are paid together. */
const debtPayments = definePaymentRecord('debt_payments', PendingDebtPayment)

/**
 * `refused`: the bank has refused the card. `notPaid`: nothing was charged, for another reason. `notStored`: nothing
 * was sent, because the payment can't be stored on the phone. With a `newAmount`, nothing was sent, because this is now
 * owed instead of the amount that the user has agreed to.
 */
export type DebtPaymentResult =
  'paid' | 'refused' | 'notPaid' | 'notStored' | { readonly newAmount: number | undefined }

/** The user's unpaid bills. Always pay them through this class, which prevents double payments. */
export class UnpaidBillsUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new UnpaidBillsUseCase(get(CardsUseCase), get(DevicePlansStore), get(CamerasBloc), get(PendingPaymentStore)),
  )

  readonly debt = new ServerData(signal => this.#fetch(signal))
  readonly #isPaying = new BehaviorSubject(false)
  readonly #abort = new AbortController()
  #lastPayment: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly cards: Pick<CardsUseCase, 'checkPaymentStatus' | 'getCards' | 'repayArrears'>,
    private readonly plans: Pick<DevicePlansStore, 'byDevice' | 'fetchCurrent'>,
    private readonly cameras: Pick<CamerasBloc, 'request'>,
    private readonly pendingPayments: Pick<PendingPaymentStore, 'read' | 'change'>,
  ) {}

  /** Whether a payment was sent and its result isn't known yet. */
  get isPaying(): ObservableValue<boolean> {
    return this.#isPaying
  }

  /**
   * Charges the whole debt to the card, which the user must have seen. Charges nothing if the debt is no longer the amount
   * that the user has seen, which is undefined if the server reported none. Resolves when the result is clear. A second
   * call waits for the first payment, and charges nothing if the first was successful. Rejects only with a `cancelled`
   * failure, if the user signs out.
   */
  pay(shownAmount: number | undefined, card: CardModel): Promise<DebtPaymentResult> {
    return this.#afterLastPayment(devices => this.#pay(devices, shownAmount, card))
  }

  /**
   * Resolves to the result of a payment that was sent before the app was closed, or by another window. Undefined if
   * there is none. Rejects with a `cancelled` failure if the user signs out, or if the stored payments can't be read.
   */
  async finishPendingPayment(): Promise<DebtPaymentResult | undefined> {
    const [pending] = await this.pendingPayments.read(debtPayments)
    return pending && this.#afterLastPayment(() => this.#waitForResult(pending))
  }

  dispose(): void {
    this.#abort.abort()
    this.debt.dispose()
  }

  #afterLastPayment(pay: (devices: readonly string[]) => Promise<DebtPaymentResult>): Promise<DebtPaymentResult> {
    const result = this.#lastPayment.then(() => this.#run(pay))
    this.#lastPayment = result.catch(() => {})
    return result
  }

  async #run(pay: (devices: readonly string[]) => Promise<DebtPaymentResult>): Promise<DebtPaymentResult> {
    const devices = this.#unpaidDevices
    this.#isPaying.next(true)
    try {
      const result = await pay(devices)
      AppLogger.i(`Result of the payment of the bills: ${JSON.stringify(result)}`)
      return result
    } catch (error) {
      if (AppFailure.from(error).kind === 'cancelled') throw error
      AppLogger.d(`Failed to pay the bills: ${error}`)
      return 'notPaid'
    } finally {
      for (const device of devices) void this.plans.fetchCurrent(device).catch(() => {})
      void this.cameras.request.reload()
      // Reload before the caller shows a message about the result. Reloading closes the pages that are only open while
      // something is owed, and the message would close with them.
      await this.debt.reload()
      this.#isPaying.next(false)
    }
  }

  async #pay(devices: readonly string[], shownAmount: number | undefined, card: CardModel): Promise<DebtPaymentResult> {
    // A payment may still be pending, from before a restart or from another browser window. Don't pay twice.
    const earlier = await this.pendingPayments.read(debtPayments).catch(() => undefined)
    if (!earlier) return 'notStored'
    const [pending] = earlier
    if (pending && (await this.#waitForResult(pending)) === 'paid') return 'paid'
    const { isOwed, amount } = await this.#fetchDebt(devices)
    // The debt may have been settled meanwhile, by the bank or on another phone.
    if (!isOwed) return 'paid'
    // Another bill may have become due since the amount was shown.
    if (!isSameMoney(amount ?? 0, shownAmount ?? 0)) return { newAmount: amount }
    const payment = { at: Date.now(), devices: [...devices] }
    const stored = await this.#store(payment)
    if (!stored) return 'notStored'
    return this.#waitForResult(stored, stored === payment ? this.cards.repayArrears(card) : undefined)
  }

  /**
   * Stores a payment before it's sent. If another window has started a payment in the meantime, resolves to that one.
   * Undefined if the payment can't be stored.
   */
  async #store(payment: PendingDebtPayment): Promise<PendingDebtPayment | undefined> {
    let isFirst = false
    try {
      const [first] = await this.pendingPayments.change(debtPayments, current => {
        isFirst = current.length === 0
        return isFirst ? [payment] : current
      })
      return isFirst ? payment : first
    } catch (error) {
      AppLogger.w(`The payment of the bills was not sent, because it can't be stored: ${error}`)
      // A slow phone may store it later. The next try would then wait for its result.
      void this.#forget(payment)
      return undefined
    }
  }

  async #waitForResult(payment: PendingDebtPayment, request?: Promise<unknown>): Promise<DebtPaymentResult> {
    const checkPayment = async (isPending: boolean) => {
      try {
        if (!(await this.#fetchDebt(payment.devices)).isOwed) return 'paid'
        // Another window may have found out that the bank has refused the card.
        const isOpen = request || (await this.pendingPayments.read(debtPayments)).some(({ at }) => at === payment.at)
        return isPending && isOpen ? undefined : 'notPaid'
      } catch (error) {
        AppLogger.d(`Failed to check whether the bills are paid: ${error}`)
        return undefined
      }
    }
    const result = await waitForCardChargeResult<DebtPaymentResult>({
      request,
      checkPayment,
      signal: this.#abort.signal,
    })
    await this.#forget(payment)
    if (result.kind === 'found') return result.found
    return result.kind === 'accepted' ? 'paid' : 'refused'
  }

  /** Never rejects: if this fails, the app checks the payment again at its next start. */
  async #forget(payment: PendingDebtPayment): Promise<void> {
    await this.pendingPayments
      // Another window may have sent a new payment.
      .change(debtPayments, current => current.filter(({ at }) => at !== payment.at))
      .catch(error => AppLogger.w(`A payment of bills is still stored: ${error}`))
  }

  get #unpaidDevices(): readonly string[] {
    const loadedPlans = [...this.plans.byDevice.value]
    return loadedPlans.flatMap(([id, { plan }]) => (plan?.cameraPlan?.status === 'activeNotPaid' ? id : []))
  }

  /** Loads what is still unpaid. Also checks the devices' plans, since some unpaid bills only show there. */
  async #fetchDebt(devices: readonly string[]): Promise<Pick<Debt, 'isOwed' | 'amount'>> {
    const [status, ...plans] = await Promise.all([
      this.cards.checkPaymentStatus(),
      ...devices.map(device => this.plans.fetchCurrent(device)),
    ])
    const isUnpaid = isOwed(status) || plans.some(plan => plan?.cameraPlan?.status === 'activeNotPaid')
    return { isOwed: isUnpaid, amount: amountOf(status) }
  }

  async #fetch(signal: AbortSignal): Promise<Debt> {
    const status = await this.cards.checkPaymentStatus(signal)
    const cards = isOwed(status) ? await this.cards.getCards(signal) : []
    return {
      isOwed: isOwed(status),
      stopsAllDevices: status.isCorrect === false,
      amount: amountOf(status),
      card: getDefaultPaymentCard(cards),
    }
  }
}

type PaymentStatus = Awaited<ReturnType<CardsUseCase['checkPaymentStatus']>>

const isOwed = ({ isCorrect, amountOfArrears = 0, details }: PaymentStatus): boolean =>
  isCorrect === false || amountOfArrears > 0 || details.length > 0

const amountOf = ({ amountOfArrears }: PaymentStatus): number | undefined => amountOfArrears || undefined
