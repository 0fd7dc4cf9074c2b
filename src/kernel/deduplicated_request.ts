import { getMillisecondsSince } from './clock'

/**
 * Time within which a failed request isn't repeated, since several components may request the same data when a page
 * opens.
 */
const sameVisitMs = 3000

interface Run {
  readonly startedAt: number
  readonly abort: AbortController
  readonly ended: Promise<void>
  state: 'running' | 'ready' | 'failed'
}

/**
 * One request shared by all callers, with the age of its result. Never rejects: `load` handles errors itself and
 * resolves to `failed`.
 */
export class DeduplicatedRequest {
  #latest: Run | undefined

  constructor(
    private readonly load: (signal: AbortSignal) => Promise<'ready' | 'failed'>,
    /**
     * If a request has been running for longer than this, the next call starts a new one instead of waiting for the
     * same result.
     */
    private readonly joinLimitMs = Number.POSITIVE_INFINITY,
  ) {}

  /**
   * Starts a request. If a request is already running, waits for that request instead. Pass `after` when you have
   * just changed the data: this always starts a new request and cancels the running one. Callers that were waiting
   * for the canceled request then wait for the new one.
   */
  run(when: 'joining' | 'after' = 'joining'): Promise<void> {
    const previous = this.#latest
    const canJoin = previous?.state === 'running' && getMillisecondsSince(previous.startedAt) < this.joinLimitMs
    if (previous && canJoin && when === 'joining') return previous.ended
    const abort = new AbortController()
    const ended = this.load(abort.signal).then(state => {
      run.state = state
      return this.#latest === run ? undefined : this.#latest?.ended
    })
    const run: Run = { startedAt: Date.now(), abort, ended, state: 'running' }
    this.#latest = run
    previous?.abort.abort()
    return ended
  }

  /**
   * Whether the last request started less than `forMs` ago. For a failed request, a limit of a few seconds applies
   * instead, so that it's soon repeated.
   */
  isFresh(forMs: number): boolean {
    if (!this.#latest) return false
    const { state, startedAt } = this.#latest
    return getMillisecondsSince(startedAt) < (state === 'failed' ? sameVisitMs : forMs)
  }

  dispose(): void {
    this.#latest?.abort.abort()
  }
}
