import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { CardsUseCase } from '../../../domain/plans/cards_use_case'
import type { CardStep } from '../../../domain/plans/purchase_reports'
import { SessionUseCase } from '../../../domain/session/session_use_case'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { AppConfig } from '../../../kernel/app_config'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import type { Get } from '../../../kernel/scope'
import type { Value } from '../../../kernel/state'
import { ChannelProvider } from '../../../platform/channel_provider'
import type { FormEvent } from '../../../platform/framed_form'
import { pause } from '../../../utils/pause'
import { PlanAnalytics } from '../analytics/plan_analytics'
import type { AddCardPageArgs, AddCardResult } from '../plans_routes'

const attempts = 20
const everyMs = 1500
/** On a line that has died each of them would take long. */
const patienceMs = 60_000
/** The former form tells nothing of the card: it is there a little later. */
const formerFormMs = 5000

/**
 * `form`: the page shows the form itself. `missing`: that didn't come. `saving`: the card is on its way to the cloud.
 * `failed`: it wasn't taken.
 */
type AddCardState = 'loading' | 'form' | 'missing' | 'ready' | 'saving' | 'failed'

/**
 * Adds a payment card with the cloud's own form. The app never sees a number, and what the form needs is handed to it
 * without being stored. The card is there when the cloud lists it, which takes it a moment after the form is done.
 */
export class AddCardBloc {
  readonly #state = new BehaviorSubject<AddCardState>('loading')
  readonly #closed = new AbortController()
  readonly #former: Promise<ReadonlySet<string>>
  readonly #analytics: PlanAnalytics
  #userId = ''
  #hasEnded = false

  constructor(
    private readonly get: Get,
    private readonly args: AddCardPageArgs,
    private readonly close: (result: AddCardResult) => void,
  ) {
    this.#analytics = get(PlanAnalytics)
    this.#former = this.#listCards()
    void this.open()
  }

  get state(): Value<AddCardState> {
    return this.#state
  }

  get url(): string {
    const { hostUrl, cloudHost, userRegion } = AppConfig
    const former = userRegion === 'us' ? 'mobile-add-payment-card' : 'mobile-add-payment-card-cs'
    const page = this.#isUnified ? 'mobile-add-payment-card-unified-checkout' : former
    return `${(hostUrl || cloudHost).replace(/\/$/, '')}/${page}`
  }

  /** Read at the last moment: each request may renew the token. */
  readonly entries = (): Readonly<Record<string, string>> => ({
    accessToken: this.get(SessionUseCase).accessToken ?? '',
    cardId: this.args.cardId ?? '',
    userId: this.#userId,
    appBackendUrl: AppConfig.hostUrl || AppConfig.cloudHost,
  })

  /** Also the way to try again. */
  async open(): Promise<void> {
    this.#state.next('loading')
    this.#userId = (await this.get(TokenStorageUseCase).read('userId')) ?? ''
    if (this.#closed.signal.aborted) return
    // The form is the real one: nobody should type their card's number into it who only looks around.
    if (this.get(CloudProvider).isDemoMode) {
      this.get(Feedback).showMessage(commonTexts.notSupportedInDemoModeError)
      return this.#end('Cancel', 'cancel')
    }
    const outcome = await this.get(ChannelProvider).openCardForm(this.url, this.entries())
    if (this.#closed.signal.aborted) return
    if (outcome === undefined) this.#state.next('form')
    else this.hear(outcome === 'success' || outcome === 'error' ? outcome : 'cancel')
  }

  readonly hear = (event: FormEvent): void => {
    // Some forms say goodbye with another page of theirs.
    if (this.#state.value === 'saving') return
    AppLogger.i(`The card form says: ${event}`)
    if (event === 'success') void this.#finish()
    else if (event === 'cancel') this.#end('Cancel', 'cancel')
    else {
      if (event === 'error' && this.#state.value !== 'failed') this.#track('Failed')
      this.#state.next(event === 'error' ? 'failed' : 'ready')
    }
  }

  /** Nobody has typed anything into it by then. */
  readonly missForm = (): void => {
    if (this.#state.value === 'form') this.#state.next('missing')
  }

  dispose(): void {
    if (!this.#hasEnded) this.#track('Back')
    this.#closed.abort()
  }

  #track(step: CardStep): void {
    this.#analytics.trackCard(this.args.need, this.args.cardId, step)
  }

  #end(step: CardStep, result: AddCardResult): void {
    this.#hasEnded = true
    this.#track(step)
    this.close(result)
  }

  get #isUnified(): boolean {
    return this.get(Gatekeeper).isOn('cybersourceMigration')
  }

  /** The card has been taken: whatever the list says, the user has done their part. */
  async #finish(): Promise<void> {
    this.#state.next('saving')
    if (this.#isUnified) await Promise.race([this.#waitForChange(), pause(patienceMs)])
    else await pause(formerFormMs, this.#closed.signal)
    if (!this.#closed.signal.aborted) this.#end('Success', 'success')
  }

  async #waitForChange(): Promise<void> {
    for (let attempt = 0; attempt < attempts && !this.#closed.signal.aborted; attempt++) {
      await pause(everyMs, this.#closed.signal)
      const former = await Promise.race([this.#former, undefined])
      const present = await this.#ask()
      if (former && present && (former.size !== present.size || [...present].some(id => !former.has(id)))) return
    }
    AppLogger.i('The new card wasn’t seen within the time limit')
  }

  /** Goes on until it has an answer: without one any old card would count as new. */
  async #listCards(): Promise<ReadonlySet<string>> {
    for (;;) {
      const cards = await this.#ask()
      if (cards || this.#closed.signal.aborted) return cards ?? new Set()
      await pause(everyMs, this.#closed.signal)
    }
  }

  async #ask(): Promise<ReadonlySet<string> | undefined> {
    try {
      const cards = await this.get(CardsUseCase).getCards(this.#closed.signal)
      return new Set(cards.map(({ cardId }) => cardId))
    } catch (error) {
      AppLogger.d(`The cards can’t be listed: ${error}`)
      return undefined
    }
  }
}
