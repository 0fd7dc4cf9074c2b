import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { FreshLoad } from '../../kernel/fresh_load'
import { inHome } from '../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'
import type { CardModel } from '../../models/plans/card_model'
import { Choices, lastingChoice } from '../../storage/choices'
import { CamerasBloc } from '../devices/cameras_bloc'
import { CardsUseCase, defaultCard } from './cards_use_case'
import { resultOfCharge } from './charge_result'
import { DevicePlans } from './device_plans'

/** What the user owes. */
interface Debt {
  readonly isOwed: boolean
  /** All devices stand still until it's paid; without that only those whose own bill it is. */
  readonly isForAll: boolean
  /** Of all unpaid bills together, since they are paid together. Undefined when it isn't told. */
  readonly amount: number | undefined
  /** The one that it's charged to, unless the user wants another one. Nobody asks for it when nothing is owed. */
  readonly card: CardModel | undefined
}

/** A payment that was sent, and of which nobody knows yet how it has ended. */
const OpenRepayment = z.object({
  at: z.number(),
  /** Those with an unpaid bill of their own. */
  devices: z.array(z.string()),
})
type OpenRepayment = z.infer<typeof OpenRepayment>

const openRepayment = lastingChoice('open_repayment', z.nullable(OpenRepayment), null)

/** `refused`: by the bank, which may accept another card. `notPaid`: nothing was charged, for another reason. */
export type RepaymentResult = 'paid' | 'refused' | 'notPaid'

const patienceMs = 15_000

/** What is owed, for every page that tells of it, and the one way to pay it. */
export class Debts {
  static readonly provided = inHome(
    get => new Debts(get(CardsUseCase), get(DevicePlans), get(CamerasBloc), get(Choices)),
  )

  readonly #state = new BehaviorSubject<Loadable<Debt>>({ status: 'loading' })
  readonly #load = new FreshLoad(signal => this.#ask(signal), patienceMs)
  readonly #left = new AbortController()
  #latest: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly cards: Pick<CardsUseCase, 'checkPaymentStatus' | 'getCards' | 'repayArrears'>,
    private readonly plans: Pick<DevicePlans, 'known' | 'present'>,
    private readonly cameras: Pick<CamerasBloc, 'refresh'>,
    private readonly choices: Choices,
  ) {}

  get state(): Value<Loadable<Debt>> {
    return this.#state
  }

  /** Never fails; the outcome shows. */
  readonly load = (when: 'joining' | 'after' = 'joining'): Promise<void> => this.#load.run(when)

  /**
   * Charges everything that is owed, to the default card unless one is given, and resolves when it is clear how that has
   * ended. A second tap waits for the first payment: it charges nothing when that was successful. Rejects only as
   * `cancelled`, when the user has left.
   */
  pay(card?: CardModel): Promise<RepaymentResult> {
    const result = this.#latest.then(() => this.#pay(card))
    this.#latest = result.catch(() => {})
    return result
  }

  dispose(): void {
    this.#left.abort()
    this.#load.dispose()
  }

  async #pay(given: CardModel | undefined): Promise<RepaymentResult> {
    const devices = this.#unpaidDevices
    try {
      // Sent before the app was closed, or by another window.
      const open = this.choices.reload(openRepayment)
      if (open && (await this.#settle(open)) === 'paid') return 'paid'
      // The bank, or the user on another phone, may have settled it meanwhile.
      if (!(await this.#isOwed(devices))) return 'paid'
      const card = given ?? defaultCard(await this.cards.getCards())
      if (!card) return 'refused'
      const sent = { at: Date.now(), devices: [...devices] }
      this.choices.set(openRepayment, sent)
      return await this.#settle(sent, this.cards.repayArrears(card))
    } catch (error) {
      if (AppFailure.from(error).kind === 'cancelled') throw error
      AppLogger.d(`The bills weren't paid: ${error}`)
      return 'notPaid'
    } finally {
      for (const device of devices) void this.plans.present(device).catch(() => {})
      void this.cameras.refresh('after')
      // A page that opens only while something is owed closes first: what the user is told would go with it.
      await this.load('after')
    }
  }

  async #settle({ at, devices }: OpenRepayment, request?: Promise<unknown>): Promise<RepaymentResult> {
    const look = async (isPending: boolean) => {
      try {
        if (!(await this.#isOwed(devices))) return 'paid'
        return isPending ? undefined : 'notPaid'
      } catch (error) {
        AppLogger.d(`Nobody knows yet whether the bills are paid: ${error}`)
        return undefined
      }
    }
    const result = await resultOfCharge<RepaymentResult>({ sentAt: at, request, look, signal: this.#left.signal })
    this.choices.set(openRepayment, null)
    if (result.kind === 'found') return result.found
    return result.kind === 'accepted' ? 'paid' : 'refused'
  }

  get #unpaidDevices(): readonly string[] {
    const known = [...this.plans.known.value]
    return known.flatMap(([id, { data }]) => (data?.plan?.cameraPlan?.status === 'activeNotPaid' ? id : []))
  }

  /** Of some bills only the device's own plan tells. */
  async #isOwed(devices: readonly string[]): Promise<boolean> {
    const [status, ...plans] = await Promise.all([
      this.cards.checkPaymentStatus(),
      ...devices.map(device => this.plans.present(device)),
    ])
    return isOwed(status) || plans.some(plan => plan?.cameraPlan?.status === 'activeNotPaid')
  }

  async #ask(signal: AbortSignal): Promise<'ready' | 'failed'> {
    this.#state.next(loading(this.#state.value))
    try {
      const status = await this.cards.checkPaymentStatus(signal)
      const cards = isOwed(status) ? await this.cards.getCards(signal) : []
      if (signal.aborted) return 'failed'
      const isForAll = status.isCorrect === false
      const amount = status.amountOfArrears || undefined
      this.#state.next(ready({ isOwed: isOwed(status), isForAll, amount, card: defaultCard(cards) }))
      return 'ready'
    } catch (error) {
      if (!signal.aborted) this.#state.next(failed(AppFailure.from(error), this.#state.value))
      return 'failed'
    }
  }
}

type PaymentStatus = Awaited<ReturnType<CardsUseCase['checkPaymentStatus']>>

const isOwed = ({ isCorrect, amountOfArrears = 0, details }: PaymentStatus): boolean =>
  isCorrect === false || amountOfArrears > 0 || details.length > 0
