import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { DeduplicatedRequest } from '../../kernel/deduplicated_request'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import {
  createLoadedState,
  createLoadFailedState,
  createLoadingState,
  type Loadable,
  type ObservableValue,
} from '../../kernel/state'
import type { CardModel } from '../../models/plans/payment_card_model'
import { definePreferenceKeptAfterSignOut, PreferenceStore } from '../../storage/preference_store'
import { CamerasBloc } from '../devices/cameras_bloc'
import { waitForCardChargeResult } from './charge_result'
import { DevicePlansStore } from './device_plans'
import { CardsUseCase, getDefaultPaymentCard } from './payment_cards_use_case'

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

const pendingDebtPayment = definePreferenceKeptAfterSignOut('open_repayment', z.nullable(PendingDebtPayment), null)

/** `refused`: the bank has refused the card. `notPaid`: nothing was charged, for another reason. */
export type DebtPaymentResult = 'paid' | 'refused' | 'notPaid'

const joinLimitMs = 15_000

/** The user's unpaid bills. Always pay them through this class, which prevents double payments. */
export class UnpaidBillsUseCase {
  static readonly provided = provideWhileSignedIn(
    get => new UnpaidBillsUseCase(get(CardsUseCase), get(DevicePlansStore), get(CamerasBloc), get(PreferenceStore)),
  )

  readonly #state = new BehaviorSubject<Loadable<Debt>>({ status: 'loading' })
  readonly #sharedRequest = new DeduplicatedRequest(signal => this.#fetch(signal), joinLimitMs)
  readonly #abort = new AbortController()
  #lastPayment: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly cards: Pick<CardsUseCase, 'checkPaymentStatus' | 'getCards' | 'repayArrears'>,
    private readonly plans: Pick<DevicePlansStore, 'byDevice' | 'fetchCurrent'>,
    private readonly cameras: Pick<CamerasBloc, 'refresh'>,
    private readonly choices: PreferenceStore,
  ) {}

  get state(): ObservableValue<Loadable<Debt>> {
    return this.#state
  }

  /** Never rejects: errors are part of `state`. */
  readonly load = (when: 'joining' | 'after' = 'joining'): Promise<void> => this.#sharedRequest.run(when)

  /**
   * Charges the whole debt to the given card or, without one, to the default card. Resolves when the result is clear. A
   * second call waits for the first payment, and charges nothing if the first was successful. Rejects only with a
   * `cancelled` failure, if the user signs out.
   */
  pay(card?: CardModel): Promise<DebtPaymentResult> {
    const result = this.#lastPayment.then(() => this.#pay(card))
    this.#lastPayment = result.catch(() => {})
    return result
  }

  dispose(): void {
    this.#abort.abort()
    this.#sharedRequest.dispose()
  }

  async #pay(chosenCard: CardModel | undefined): Promise<DebtPaymentResult> {
    const devices = this.#unpaidDevices
    try {
      // A payment may still be pending, from before a restart or from another browser window. Don't pay twice.
      const pending = this.choices.reload(pendingDebtPayment)
      if (pending && (await this.#waitForResult(pending)) === 'paid') return 'paid'
      // The debt may have been settled meanwhile, by the bank or on another phone.
      if (!(await this.#isOwed(devices))) return 'paid'
      const card = chosenCard ?? getDefaultPaymentCard(await this.cards.getCards())
      if (!card) return 'refused'
      const sent = { at: Date.now(), devices: [...devices] }
      this.choices.set(pendingDebtPayment, sent)
      return await this.#waitForResult(sent, this.cards.repayArrears(card))
    } catch (error) {
      if (AppFailure.from(error).kind === 'cancelled') throw error
      AppLogger.d(`Failed to pay the bills: ${error}`)
      return 'notPaid'
    } finally {
      for (const device of devices) void this.plans.fetchCurrent(device).catch(() => {})
      void this.cameras.refresh('after')
      // Reload before the caller shows a message about the result. Reloading closes the pages that are only open while
      // something is owed, and the message would close with them.
      await this.load('after')
    }
  }

  async #waitForResult({ at, devices }: PendingDebtPayment, request?: Promise<unknown>): Promise<DebtPaymentResult> {
    const checkPayment = async (isPending: boolean) => {
      try {
        if (!(await this.#isOwed(devices))) return 'paid'
        return isPending ? undefined : 'notPaid'
      } catch (error) {
        AppLogger.d(`Failed to check whether the bills are paid: ${error}`)
        return undefined
      }
    }
    const result = await waitForCardChargeResult<DebtPaymentResult>({
      sentAt: at,
      request,
      checkPayment,
      signal: this.#abort.signal,
    })
    this.choices.set(pendingDebtPayment, null)
    if (result.kind === 'found') return result.found
    return result.kind === 'accepted' ? 'paid' : 'refused'
  }

  get #unpaidDevices(): readonly string[] {
    const loadedPlans = [...this.plans.byDevice.value]
    return loadedPlans.flatMap(([id, { data }]) => (data?.plan?.cameraPlan?.status === 'activeNotPaid' ? id : []))
  }

  /** Whether something is still unpaid. Also checks the devices' plans, since some unpaid bills only show there. */
  async #isOwed(devices: readonly string[]): Promise<boolean> {
    const [status, ...plans] = await Promise.all([
      this.cards.checkPaymentStatus(),
      ...devices.map(device => this.plans.fetchCurrent(device)),
    ])
    return isOwed(status) || plans.some(plan => plan?.cameraPlan?.status === 'activeNotPaid')
  }

  async #fetch(signal: AbortSignal): Promise<'ready' | 'failed'> {
    this.#state.next(createLoadingState(this.#state.value))
    try {
      const status = await this.cards.checkPaymentStatus(signal)
      const cards = isOwed(status) ? await this.cards.getCards(signal) : []
      if (signal.aborted) return 'failed'
      const stopsAllDevices = status.isCorrect === false
      const amount = status.amountOfArrears || undefined
      this.#state.next(
        createLoadedState({ isOwed: isOwed(status), stopsAllDevices, amount, card: getDefaultPaymentCard(cards) }),
      )
      return 'ready'
    } catch (error) {
      if (!signal.aborted) this.#state.next(createLoadFailedState(AppFailure.from(error), this.#state.value))
      return 'failed'
    }
  }
}

type PaymentStatus = Awaited<ReturnType<CardsUseCase['checkPaymentStatus']>>

const isOwed = ({ isCorrect, amountOfArrears = 0, details }: PaymentStatus): boolean =>
  isCorrect === false || amountOfArrears > 0 || details.length > 0
