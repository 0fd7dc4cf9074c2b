import { AnalyticsUseCase, getTextSizeAnalyticsProperties } from '../../diagnostics/analytics_use_case'
import { provideInAppScope } from '../../kernel/dependency_injection'
import { LifeCycle, type LifeCycleState } from '../../platform/life_cycle'
import { localTimeText } from '../../utils/text'
import { TokenStorageUseCase } from './token_storage_use_case'

/** Tracks how long signed-in users keep the app in the foreground. */
export class AppLifeCycleTracker {
  static readonly provided = provideInAppScope(
    get => new AppLifeCycleTracker(get(LifeCycle), get(TokenStorageUseCase), get(AnalyticsUseCase)),
  )

  #startedAt: Date | undefined = new Date()

  constructor(
    lifeCycle: Pick<LifeCycle, 'state'>,
    private readonly tokens: Pick<TokenStorageUseCase, 'getStoredUserId'>,
    private readonly analytics: Pick<AnalyticsUseCase, 'updateUserProperties'>,
  ) {
    lifeCycle.state.subscribe(state => void this.#onStateChange(state, new Date()))
  }

  async #onStateChange(state: LifeCycleState, now: Date): Promise<void> {
    if ((await this.tokens.getStoredUserId()) === undefined) return
    const startedAt = this.#startedAt
    this.#startedAt = state === 'resumed' ? now : undefined
    if (state === 'resumed' || !startedAt) return
    await this.analytics.updateUserProperties({
      $last_app_session_start_date: clockText(startedAt),
      $last_app_session_end_date: clockText(now),
      $last_app_session_length: Math.floor((now.getTime() - startedAt.getTime()) / 1000),
      ...getTextSizeAnalyticsProperties(),
    })
  }
}

/** Local time without a time zone. */
const clockText = (date: Date) => localTimeText(date).slice(0, '2026-01-01T00:00:00'.length)
