import { BehaviorSubject } from 'rxjs'
import * as z from 'zod/mini'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import { AppLogger } from '../../../diagnostics/app_logger'
import { CameraListTouchMonitor } from '../../../domain/home/camera_list_touch_monitor'
import { AppOpenedByLinkFlag } from '../../../domain/home/deep_link_handler'
import type { CamerasPageCommandArg, StartupPrompt } from '../../../domain/home/startup_prompt'
import { type DependencyGetter, provideWhileSignedIn } from '../../../kernel/scope'
import type { ObservableValue } from '../../../kernel/state'
import { definePreferenceForAllUsers, PreferenceStore } from '../../../storage/preference_store'
import { loadStartupPrompts } from './load_startup_prompts'

/**
 * The time that a prompt has to find out whether it has something to show. If it takes longer, it's skipped until the
 * next start, since the user is busy with something else by then.
 */
const findTimeoutMs = 10_000
/**
 * If a prompt is ready within this time after the previous one was closed, it opens at once. Otherwise the app first
 * waits until nobody is touching the list of cameras.
 */
const followsWithinMs = 100

/**
 * The last day on which the app showed news or asked a question. News and questions aren't urgent, so there is at most
 * one a day.
 */
const lastNewsDay = definePreferenceForAllUsers('last_news_day', z.string(), '')
const isNewsOrQuestion = ({ place }: StartupPrompt) => place === 'news' || place === 'question'

/**
 * Opens pages and dialogs after the app has started, such as warnings and news. First, the prompts check at the same
 * time whether they have something to show. Then their pages open one after the other. Each prompt runs at most once
 * until the app is started again or a user signs in.
 */
export class StartupPromptSequence {
  static readonly provided = provideWhileSignedIn(get => {
    // There are no startup prompts in demo mode.
    if (get(CloudProvider).isDemoMode) return new StartupPromptSequence(get, async () => [])
    const analytics = get(AnalyticsUseCase)
    // Tells the push service that all startup prompts are closed. It shows its own messages only after this event.
    const callPush = () => analytics.trackForPush('home_event')
    return new StartupPromptSequence(get, loadStartupPrompts, callPush)
  })

  readonly #isOver = new BehaviorSubject(false)
  readonly #touchMonitor: Pick<CameraListTouchMonitor, 'whenIdle'>
  readonly preferences: PreferenceStore
  readonly #openedByLink: AppOpenedByLinkFlag
  #hasBegun = false

  constructor(
    private readonly get: DependencyGetter,
    private readonly loadPrompts: () => Promise<readonly StartupPrompt[]>,
    private readonly onOver: () => Promise<void> = async () => {},
  ) {
    this.#touchMonitor = get(CameraListTouchMonitor)
    this.preferences = get(PreferenceStore)
    this.#openedByLink = get(AppOpenedByLinkFlag)
  }

  /** Whether the sequence has ended, so that other dialogs may open by themselves. */
  get isOver(): ObservableValue<boolean> {
    return this.#isOver
  }

  /**
   * Opens the pages and dialogs that are due at the start of the app, one after the other. Call this as soon as the
   * list of cameras is visible. Only the first call has an effect.
   */
  async begin(from?: CamerasPageCommandArg): Promise<void> {
    if (this.#hasBegun) return
    this.#hasBegun = true
    const timeout = new Promise<undefined>(resolve => setTimeout(resolve, findTimeoutMs))
    const prompts = (await Promise.race([this.loadPrompts(), timeout])) ?? []
    const found = prompts.map(prompt => ({
      prompt,
      whenKnown: this.#isDue(prompt) && Promise.race([prompt.find(this.get, from).catch(logFailure), timeout]),
    }))
    let closedAt = Number.NEGATIVE_INFINITY
    for (const { prompt, whenKnown } of found) {
      const open = await whenKnown
      // Open nothing more if the user has followed a link: they want to see its target.
      if (this.#openedByLink.hasOpenedApp) break
      if (!open || !this.#isDue(prompt)) continue
      const isFollowing = performance.now() - closedAt < followsWithinMs
      if (!(await this.#touchMonitor.whenIdle(isFollowing ? 0 : undefined))) return
      if (this.#openedByLink.hasOpenedApp) break
      if (isNewsOrQuestion(prompt)) this.preferences.set(lastNewsDay, today())
      await open().catch(logFailure)
      closedAt = performance.now()
    }
    if (this.#openedByLink.hasOpenedApp) {
      // Wait until the user has seen the link's target and is back at the list.
      await this.#openedByLink.whenTargetOpened
      if (!(await this.#touchMonitor.whenIdle())) return
    }
    this.#isOver.next(true)
    await this.onOver().catch(logFailure)
  }

  #isDue(prompt: StartupPrompt): boolean {
    return !isNewsOrQuestion(prompt) || this.preferences.of(lastNewsDay).value !== today()
  }
}

const today = () => Temporal.Now.plainDateISO().toString()

function logFailure(error: unknown): undefined {
  AppLogger.w(`Skipped a startup prompt: ${error}`)
}
