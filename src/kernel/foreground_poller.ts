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
   * Data that is older than this is reloaded when the user opens the page or returns to the app. By default, this is
   * the polling interval.
   */
  readonly freshForMs?: number
  readonly poll: (signal: AbortSignal, isWatched: boolean) => Promise<void>
}

/**
 * Polls while the app is in the foreground. Never sends two requests at the same time, and continues after errors.
 */
export class ForegroundPoller {
  readonly #opened = new DisposableResources()
  readonly #watchers = new BehaviorSubject(0)
  #askedAt = Date.now()
  #timer: ReturnType<typeof setTimeout> | undefined
  #asking: AbortController | undefined
  #isGoing = false

  constructor(
    private readonly lifeCycle: Pick<AppLifeCycle, 'state'>,
    private readonly details: Details,
  ) {
    this.#opened.add(() => this.#stop())
    const causes = merge(this.#watchers, ...[lifeCycle.state, ...details.triggers].map(cause => cause.pipe()))
    this.#opened.add(causes.subscribe(() => this.#plan()))
  }

  /** Marks the polled data as visible until the returned function is called. For pages that show the data. */
  watch(): () => void {
    this.#watchers.next(this.#watchers.value + 1)
    return () => this.#watchers.next(this.#watchers.value - 1)
  }

  /** Aborts the request in flight and polls at once. Call this when the data is outdated. */
  pollNow(): void {
    this.#stop()
    this.#askedAt = 0
    this.#plan()
  }

  dispose(): void {
    this.#opened.dispose()
  }

  get #isWatched(): boolean {
    return this.#watchers.value > 0
  }

  #plan(): void {
    const isSeen = this.lifeCycle.state.value === 'resumed' && !this.#opened.isClosed
    const everyMs = isSeen ? this.details.intervalMs(this.#isWatched) : undefined
    if (everyMs === undefined) {
      this.#stop()
      return
    }
    if (this.#asking) return
    clearTimeout(this.#timer)
    const { freshForMs = everyMs } = this.details
    const age = getMillisecondsSince(this.#askedAt)
    const isDue = age >= (this.#isGoing ? everyMs : freshForMs)
    this.#isGoing = true
    if (isDue) void this.#ask()
    else this.#timer = setTimeout(() => void this.#ask(), everyMs - age)
  }

  async #ask(): Promise<void> {
    const asking = new AbortController()
    this.#asking = asking
    this.#askedAt = Date.now()
    try {
      await this.details.poll(asking.signal, this.#isWatched)
    } catch (error) {
      if (!asking.signal.aborted) reportError('poller', error)
    }
    if (this.#asking !== asking) return
    this.#asking = undefined
    this.#plan()
  }

  #stop(): void {
    this.#isGoing = false
    clearTimeout(this.#timer)
    this.#asking?.abort()
    this.#asking = undefined
  }
}
