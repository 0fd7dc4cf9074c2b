import { BehaviorSubject } from 'rxjs'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AppLogger } from '../../../diagnostics/app_logger'
import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { CardsUseCase } from '../../../domain/plans/payment_cards_use_case'
import type { AddPaymentCardAnalyticsStep } from '../../../domain/plans/purchase_reporters'
import { SessionTokenUseCase } from '../../../domain/session/session_token_use_case'
import { TokenStorageUseCase } from '../../../domain/session/token_storage_use_case'
import { AppConfig } from '../../../kernel/app_config'
import { commonTexts } from '../../../kernel/common_texts'
import { Feedback } from '../../../kernel/feedback'
import type { DependencyGetter } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import type { IframeFormEvent } from '../../../platform/iframe_form'
import { ChannelProvider } from '../../../platform/native_app_bridge'
import { getRetryPauseMs } from '../../../utils/retry_pause'
import { waitMilliseconds } from '../../../utils/wait_milliseconds'
import { PlanAnalytics } from '../analytics/plan_analytics'
import type { AddCardPageArgs, AddCardResult } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

const maxPolls = 20
const pollIntervalMs = 1500
/** The app polls until the server lists the new card, but no longer than this, even if requests are slow. */
const pollLimitMs = 60_000
const retryPauses = { firstMs: pollIntervalMs, longestMs: 2 * 60_000 }
/**
 * How long the app waits for the server to save a card that was entered in the old card form. With this form, the app
 * doesn't poll.
 */
const legacyFormDelayMs = 5000

/**
 * If the native app hasn't reported a result by then, the user can open the form in the page. The native app's form
 * covers the page, so only users without one see this offer.
 */
const nativeFormHintMs = 10_000

/**
 * `loading`: the app prepares the form, or the native app shows it. `form`: the page is loading the form in an
 * iframe. `missing`: the form didn't load. `ready`: the form can be used. `saving`: the server is saving the card.
 * `failed`: the card was rejected.
 */
type AddCardState = 'loading' | 'form' | 'missing' | 'ready' | 'saving' | 'failed'

const dependenciesOf = (get: DependencyGetter) => ({
  analytics: get(PlanAnalytics),
  feedback: get(Feedback),
  cloud: get(CloudProvider),
  cards: get(CardsUseCase),
  session: get(SessionTokenUseCase),
  tokens: get(TokenStorageUseCase),
  channel: get(ChannelProvider),
  gatekeeper: get(Gatekeeper),
})

/**
 * Adds a payment card with a web form from the server, so the app never sees the card's number. After the user has
 * submitted the form, waits until the server lists the new card.
 */
export class AddCardBloc {
  static readonly make = (args: AddCardPageArgs, close: (result: AddCardResult) => void) => (get: DependencyGetter) =>
    new AddCardBloc(dependenciesOf(get), args, close)

  readonly #state = new BehaviorSubject<AddCardState>('loading')
  readonly #abort = new AbortController()
  readonly #previousCards: Promise<ReadonlySet<string>>
  #userId = ''
  #isNativeFormPending = false
  #nativeFormTimer: ReturnType<typeof setTimeout> | undefined
  #hasFormInPage = false
  #hasEnded = false

  constructor(
    private readonly services: ReturnType<typeof dependenciesOf>,
    private readonly args: AddCardPageArgs,
    private readonly close: (result: AddCardResult) => void,
  ) {
    this.#previousCards = this.#loadPreviousCards()
    void this.open()
  }

  get state(): ObservableValue<AddCardState> {
    return this.#state
  }

  /** Whether the page has to show the form, and not the native app. */
  get hasFormInPage(): boolean {
    return this.#hasFormInPage
  }

  get url(): string {
    const { hostUrl, cloudHost, userRegion } = AppConfig
    const legacyPage = userRegion === 'us' ? 'mobile-add-payment-card' : 'mobile-add-payment-card-cs'
    const page = this.#isUnified ? 'mobile-add-payment-card-unified-checkout' : legacyPage
    return `${(hostUrl || cloudHost).replace(/\/$/, '')}/${page}`
  }

  /** Returns the session data for the form. Call this only when the form needs it: the token may change. */
  readonly entries = (): Readonly<Record<string, string>> => ({
    accessToken: this.services.session.accessToken ?? '',
    cardId: this.args.cardId ?? '',
    userId: this.#userId,
    appBackendUrl: AppConfig.hostUrl || AppConfig.cloudHost,
  })

  /** Loads the form. Also call this to try again. */
  async open(): Promise<void> {
    this.#hasFormInPage = false
    this.#state.next('loading')
    this.#userId = (await this.services.tokens.read('userId')) ?? ''
    if (this.#abort.signal.aborted) return
    // Even in demo mode, the server's card form is the real one. Don't open it, so that nobody enters their card there.
    if (this.services.cloud.isDemoMode) {
      this.services.feedback.showMessage(commonTexts.notSupportedInDemoModeError)
      return this.#end('Cancel', 'cancel')
    }
    // If the native app still hasn't responded to the last attempt, don't wait for it again.
    const outcome = this.#isNativeFormPending ? undefined : await this.#openNativeForm()
    // The user may have opened the form in the page in the meantime.
    if (this.#abort.signal.aborted || (this.#hasFormInPage && outcome !== 'success')) return
    if (outcome === undefined) {
      this.#hasFormInPage = true
      this.#state.next('form')
    } else this.onFormEvent(outcome)
  }

  async #openNativeForm(): Promise<'success' | 'error' | 'cancel' | undefined> {
    this.#isNativeFormPending = true
    this.#nativeFormTimer = setTimeout(() => this.#state.next('missing'), nativeFormHintMs)
    const outcome = await this.services.channel.openCardForm(this.url, this.entries())
    clearTimeout(this.#nativeFormTimer)
    this.#isNativeFormPending = false
    return outcome === undefined || outcome === 'success' || outcome === 'error' ? outcome : 'cancel'
  }

  readonly onFormEvent = (event: IframeFormEvent): void => {
    // Ignore further events after the card was accepted: some forms load another page when they are done.
    if (this.#state.value === 'saving') return
    AppLogger.i(`Event of the card form: ${event}`)
    if (event === 'success') void this.#finish()
    else if (event === 'cancel') this.#end('Cancel', 'cancel')
    else {
      if (event === 'error' && this.#state.value !== 'failed') this.#track('Failed')
      this.#state.next(event === 'error' ? 'failed' : 'ready')
    }
  }

  readonly onFormTimeout = (): void => {
    if (this.#state.value === 'form') this.#state.next('missing')
  }

  dispose(): void {
    if (!this.#hasEnded) this.#track('Back')
    clearTimeout(this.#nativeFormTimer)
    this.#abort.abort()
  }

  #track(step: AddPaymentCardAnalyticsStep): void {
    this.services.analytics.trackCard(this.args.purpose, this.args.cardId, step)
  }

  #end(step: AddPaymentCardAnalyticsStep, result: AddCardResult): void {
    this.#hasEnded = true
    this.#track(step)
    this.close(result)
  }

  get #isUnified(): boolean {
    return this.services.gatekeeper.isOn('cybersourceMigration')
  }

  /**
   * Waits until the server lists the new card, then closes the page. If that takes too long, reports success anyway,
   * because the form has already accepted the card. If the user stops waiting, reports `cancel`: the caller would
   * continue with the old card.
   */
  async #finish(): Promise<void> {
    this.#state.next('saving')
    const saved = this.#isUnified
      ? Promise.race([this.#waitForNewCard(), waitMilliseconds(pollLimitMs)])
      : waitMilliseconds(legacyFormDelayMs, this.#abort.signal)
    try {
      await this.services.feedback.whileLoading(saved, texts.savingCard)
    } catch {
      this.services.feedback.showMessage(texts.cardListedLater, { type: 'successful', staysForFullTime: true })
      return this.#end('Success', 'cancel')
    }
    if (!this.#abort.signal.aborted) this.#end('Success', 'success')
  }

  async #waitForNewCard(): Promise<void> {
    for (let attempt = 0; attempt < maxPolls && !this.#abort.signal.aborted; attempt++) {
      await waitMilliseconds(pollIntervalMs, this.#abort.signal)
      const previous = await Promise.race([this.#previousCards, undefined])
      const current = await this.#getCardIds()
      if (previous && current && (previous.size !== current.size || [...current].some(id => !previous.has(id)))) return
    }
    AppLogger.i('The server didn’t list the new card within the time limit')
  }

  /**
   * Loads the user's existing payment cards. Retries until that works: without this list, the app couldn't tell which
   * card is new.
   */
  async #loadPreviousCards(): Promise<ReadonlySet<string>> {
    for (let failures = 0; ; failures++) {
      const cards = await this.#getCardIds()
      if (cards || this.#abort.signal.aborted) return cards ?? new Set()
      await waitMilliseconds(getRetryPauseMs(failures, retryPauses), this.#abort.signal)
    }
  }

  async #getCardIds(): Promise<ReadonlySet<string> | undefined> {
    try {
      const cards = await this.services.cards.getCards(this.#abort.signal)
      return new Set(cards.map(({ cardId }) => cardId))
    } catch (error) {
      AppLogger.d(`Failed to load the payment cards: ${error}`)
      return undefined
    }
  }
}
