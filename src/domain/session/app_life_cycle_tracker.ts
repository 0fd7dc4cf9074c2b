/*
 * Measures each stretch between `resumed` and the next other state, and sends its start, end and
 * length as user properties. Two subscriptions share `#startedAt`: state changes set or clear it,
 * and a change of the user folder moves it forward.
 */
import { AnalyticsUseCase, getTextSizeAnalyticsProperties } from '../../diagnostics/analytics_use_case'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import { AppLifeCycle, type AppLifeCycleState } from '../../platform/life_cycle'
import { UserFolder } from '../../storage/user_folder'
import { formatLocalTimeWithUtcOffset } from '../../utils/text'
import { TokenStorageUseCase } from './token_storage_use_case'

/** Tracks how long signed-in users keep the app in the foreground. */
export class AppLifeCycleTracker {
  static readonly provided = provideWhileAppIsOpen(
    get => new AppLifeCycleTracker(get(AppLifeCycle), get(TokenStorageUseCase), get(AnalyticsUseCase), get(UserFolder)),
  )

  /**
   * Start of the stretch being counted. It's undefined after any state other than `resumed`, which
   * also means that there is nothing to report.
   */
  #startedAt: Date | undefined

  constructor(
    lifeCycle: Pick<AppLifeCycle, 'state'>,
    private readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId'>,
    private readonly analytics: Pick<AnalyticsUseCase, 'updateUserProperties'>,
    userFolder: Pick<UserFolder, 'current'>,
  ) {
    lifeCycle.state.subscribe(state => void this.#onStateChange(state, new Date()))
    // Don't count the time before the sign-in.
    userFolder.current.subscribe(() => {
      // Without this check, a folder change in the background would start a stretch that the user
      // never saw.
      if (this.#startedAt) this.#startedAt = new Date()
    })
  }

  /**
   * `now` is taken when the state arrives, so waiting for the user id doesn't lengthen the
   * session.
   */
  async #onStateChange(state: AppLifeCycleState, now: Date): Promise<void> {
    // The old start is read and replaced before the first `await`. If `detached` follows `paused`
    // at once, it finds no start and returns.
    const startedAt = this.#startedAt
    this.#startedAt = state === 'resumed' ? now : undefined
    if (state === 'resumed' || !startedAt || (await this.tokens.getStoredUserId()) === undefined) return
    // The length is rounded down: 95,900 ms are reported as 95.
    await this.analytics.updateUserProperties({
      $last_app_session_start_date: clockText(startedAt),
      $last_app_session_end_date: clockText(now),
      $last_app_session_length: Math.floor((now.getTime() - startedAt.getTime()) / 1000),
      ...getTextSizeAnalyticsProperties(),
    })
  }
}

/** Local time without a time zone. */
const clockText = (date: Date) => formatLocalTimeWithUtcOffset(date).slice(0, '2026-01-01T00:00:00'.length)
