import { BehaviorSubject, merge, type Observable } from 'rxjs'
import type { LifeCycle } from '../platform/life_cycle'
import { ageMs } from './clock'
import { Disposables } from './disposables'
import { reportFault } from './faults'

interface Details {
  /** Whenever one of them tells something, `everyMs` is asked anew. */
  readonly causes: readonly Pick<Observable<unknown>, 'pipe'>[]
  /** How often it is worth asking at present; undefined when there is nothing to ask. */
  readonly everyMs: (isWatched: boolean) => number | undefined
  /** Who comes to look, or comes back, is content with what is no older than that. Without it, than `everyMs`. */
  readonly freshForMs?: number
  readonly ask: (signal: AbortSignal, isWatched: boolean) => Promise<void>
}

/**
 * Asks again and again while somebody looks at the app: as often as the moment is worth it, at once when that is overdue,
 * and never while an answer is under way. A failed answer doesn't end it.
 */
export class WatchedPoller {
  readonly #opened = new Disposables()
  readonly #watchers = new BehaviorSubject(0)
  #askedAt = Date.now()
  #timer: ReturnType<typeof setTimeout> | undefined
  #asking: AbortController | undefined
  #isGoing = false

  constructor(
    private readonly lifeCycle: Pick<LifeCycle, 'state'>,
    private readonly details: Details,
  ) {
    this.#opened.add(() => this.#stop())
    const causes = merge(this.#watchers, ...[lifeCycle.state, ...details.causes].map(cause => cause.pipe()))
    this.#opened.add(causes.subscribe(() => this.#plan()))
  }

  /** For a page that shows what is asked for. Ends with the function that it gives. */
  watch(): () => void {
    this.#watchers.next(this.#watchers.value + 1)
    return () => this.#watchers.next(this.#watchers.value - 1)
  }

  /** What was asked for so far is out of date. */
  askNow(): void {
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
    const everyMs = isSeen ? this.details.everyMs(this.#isWatched) : undefined
    if (everyMs === undefined) {
      this.#stop()
      return
    }
    if (this.#asking) return
    clearTimeout(this.#timer)
    const { freshForMs = everyMs } = this.details
    const age = ageMs(this.#askedAt)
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
      await this.details.ask(asking.signal, this.#isWatched)
    } catch (error) {
      if (!asking.signal.aborted) reportFault('poller', error)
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
