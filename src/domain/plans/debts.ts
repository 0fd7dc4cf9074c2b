import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { FreshLoad } from '../../kernel/fresh_load'
import { inHome } from '../../kernel/scope'
import { failed, type Loadable, loading, ready, type Value } from '../../kernel/state'
import type { CardModel } from '../../models/plans/card_model'
import { pause } from '../../utils/pause'
import { CamerasBloc } from '../devices/cameras_bloc'
import { CardsUseCase, defaultCard } from './cards_use_case'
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

const patienceMs = 15_000
const pausesMs = [1000, 2000, 4000, 8000]

/** What is owed, for every page that tells of it, and the one way to pay it. */
export class Debts {
  static readonly provided = inHome(get => new Debts(get(CardsUseCase), get(DevicePlans), get(CamerasBloc)))

  readonly #state = new BehaviorSubject<Loadable<Debt>>({ status: 'loading' })
  readonly #load = new FreshLoad(signal => this.#ask(signal), patienceMs)
  readonly #left = new AbortController()

  constructor(
    private readonly cards: Pick<CardsUseCase, 'checkPaymentStatus' | 'getCards' | 'payDebts'>,
    private readonly plans: Pick<DevicePlans, 'known' | 'present'>,
    private readonly cameras: Pick<CamerasBloc, 'refresh'>,
  ) {}

  get state(): Value<Loadable<Debt>> {
    return this.#state
  }

  /** Never fails; the outcome shows. */
  readonly load = (when: 'joining' | 'after' = 'joining'): Promise<void> => this.#load.run(when)

  /**
   * Charges all that is owed, to the default card unless one is given. When the answer gets lost it asks how things stand
   * until the cloud tells, so that it ends only when that is clear.
   */
  async pay(card?: CardModel): Promise<void> {
    const unpaid = this.#unpaidDevices
    try {
      // The bank, or the user on another phone, may have settled it meanwhile.
      if (unpaid.length === 0 && !isOwed(await this.cards.checkPaymentStatus())) return
      await this.cards.payDebts(card)
    } catch (error) {
      if (AppFailure.from(error).kind !== 'unclear') throw error
      if (!(await this.#isPaid(unpaid))) throw new AppFailure('refused', 'The bills are still unpaid')
    } finally {
      for (const device of unpaid) void this.plans.present(device).catch(() => {})
      void this.load('after')
      void this.cameras.refresh('after')
    }
  }

  dispose(): void {
    this.#left.abort()
    this.#load.dispose()
  }

  get #unpaidDevices(): readonly string[] {
    const known = [...this.plans.known.value]
    return known.flatMap(([id, { data }]) => (data?.plan?.cameraPlan?.status === 'activeNotPaid' ? id : []))
  }

  async #isPaid(devices: readonly string[]): Promise<boolean> {
    for (let attempt = 0; !this.#left.signal.aborted; attempt++) {
      try {
        const [status, ...plans] = await Promise.all([
          this.cards.checkPaymentStatus(),
          ...devices.map(device => this.plans.present(device)),
        ])
        return !isOwed(status) && plans.every(plan => plan?.cameraPlan?.status !== 'activeNotPaid')
      } catch (error) {
        AppLogger.d(`Nobody knows yet whether the bills are paid: ${error}`)
        await pause(pausesMs[Math.min(attempt, pausesMs.length - 1)] ?? 0, this.#left.signal)
      }
    }
    throw new AppFailure('cancelled', 'The user has left')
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
