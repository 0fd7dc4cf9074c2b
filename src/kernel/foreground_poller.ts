import { BehaviorSubject, merge, type Observable } from 'rxjs'
import type { AppLifeCycle } from '../platform/life_cycle'
import { getMillisecondsSince } from './clock'
import { DisposableResources } from './disposables'
import { reportError } from './error_reporting'

interface Details {
  /** Observables that emit when the polling interval may have changed. The poller then calls `intervalMs` again. */
  readonly triggers: readonly Pick<Observable<unknown>, 'pipe'>[]
  /**
   * Returns the current polling interval, or undefined if there is nothing to poll. `isWatched` is true while a page
   * shows the polled data.
   */
  readonly intervalMs: (isWatched: boolean) => number | undefined
  /**
   * Data that is older than this is reloaded as soon as polling starts again, for example when the user returns to the
   * app. By default, this is the polling interval.
   */
  readonly freshForMs?: number
  readonly poll: (signal: AbortSignal, isWatched: boolean) => Promise<void>
}

/**
 * Polls while the app is in the foreground. Never sends two requests at the same time, and continues after errors.
 */
export class ForegroundPoller {
  readonly #disposables = new DisposableResources()
  readonly #watchers = new BehaviorSubject(0)
  #lastPolledAt = Date.now()
  #timer: ReturnType<typeof setTimeout> | undefined
  #currentPoll: AbortController | undefined
  #isPolling = false

  constructor(
    private readonly lifeCycle: Pick<AppLifeCycle, 'state'>,
    private readonly details: Details,
  ) {
    this.#disposables.add(() => this.#stop())
    const triggers = merge(this.#watchers, ...[lifeCycle.state, ...details.triggers].map(trigger => trigger.pipe()))
    this.#disposables.add(triggers.subscribe(() => this.#schedule()))
  }

  /** Marks the polled data as visible until the returned function is called. For pages that show the data. */
  watch(): () => void {
    this.#watchers.next(this.#watchers.value + 1)
    return () => this.#watchers.next(this.#watchers.value - 1)
  }

  /** Aborts the request in flight and polls at once. Call this when the data is outdated. */
  pollNow(): void {
    this.#stop()
    this.#lastPolledAt = 0
    this.#schedule()
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  get #isWatched(): boolean {
    return this.#watchers.value > 0
  }

  #schedule(): void {
    const isVisible = this.lifeCycle.state.value === 'resumed' && !this.#disposables.isClosed
    const intervalMs = isVisible ? this.details.intervalMs(this.#isWatched) : undefined
    if (intervalMs === undefined) {
      this.#stop()
      return
    }
    if (this.#currentPoll) return
    clearTimeout(this.#timer)
    const { freshForMs = intervalMs } = this.details
    const age = getMillisecondsSince(this.#lastPolledAt)
    const isDue = age >= (this.#isPolling ? intervalMs : freshForMs)
    this.#isPolling = true
    if (isDue) void this.#poll()
    else this.#timer = setTimeout(() => void this.#poll(), intervalMs - age)
  }

  async #poll(): Promise<void> {
    const poll = new AbortController()
    this.#currentPoll = poll
    this.#lastPolledAt = Date.now()
    try {
      await this.details.poll(poll.signal, this.#isWatched)
    } catch (error) {
      if (!poll.signal.aborted) reportError('poller', error)
    }
    if (this.#currentPoll !== poll) return
    this.#currentPoll = undefined
    this.#schedule()
  }

  #stop(): void {
    this.#isPolling = false
    clearTimeout(this.#timer)
    this.#currentPoll?.abort()
    this.#currentPoll = undefined
  }
}
