import { ageMs } from './clock'

/** Several ask when a page opens. */
const sameVisitMs = 3000

interface Run {
  readonly startedAt: number
  readonly abort: AbortController
  readonly ended: Promise<void>
  state: 'running' | 'ready' | 'failed'
}

/** One load for all who want the same thing, which knows how old its answer is. Never fails: it says how it went. */
export class FreshLoad {
  #latest: Run | undefined

  constructor(
    private readonly load: (signal: AbortSignal) => Promise<'ready' | 'failed'>,
    /** Who asks for a load that takes longer than that gets a new one. */
    private readonly patienceMs = Number.POSITIVE_INFINITY,
  ) {}

  /**
   * Joins a load that is under way. One that has to begin `after` what the caller has just changed goes in its place,
   * also for those who wait for it already.
   */
  run(when: 'joining' | 'after' = 'joining'): Promise<void> {
    const former = this.#latest
    const isInTime = former?.state === 'running' && ageMs(former.startedAt) < this.patienceMs
    if (former && isInTime && when === 'joining') return former.ended
    const abort = new AbortController()
    const ended = this.load(abort.signal).then(state => {
      run.state = state
      return this.#latest === run ? undefined : this.#latest?.ended
    })
    const run: Run = { startedAt: Date.now(), abort, ended, state: 'running' }
    this.#latest = run
    former?.abort.abort()
    return ended
  }

  /** Whether the last answer is that young, or on its way. After a failure the next visit is a reason to ask again. */
  isFresh(forMs: number): boolean {
    if (!this.#latest) return false
    const { state, startedAt } = this.#latest
    return ageMs(startedAt) < (state === 'failed' ? sameVisitMs : forMs)
  }

  dispose(): void {
    this.#latest?.abort.abort()
  }
}
