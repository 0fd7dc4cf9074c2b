import { reportError } from './error_reporting'

/**
 * Calls `poll` again after each interval, until it resolves to `done` or the poller is disposed. Never runs two calls
 * at the same time. Errors don't stop the polling. The interval may be a function, which is called before each pause.
 */
export class Poller {
  #timer: ReturnType<typeof setTimeout> | undefined
  #run: AbortController | undefined

  constructor(
    private readonly intervalMs: number | (() => number),
    private readonly poll: (signal: AbortSignal) => Promise<'again' | 'done'>,
  ) {}

  get isRunning(): boolean {
    return this.#run !== undefined
  }

  /** Does nothing if the poller is running. */
  start(first: 'now' | 'afterInterval' = 'afterInterval'): void {
    if (this.#run) return
    const run = new AbortController()
    this.#run = run
    if (first === 'now') void this.#tick(run)
    else this.#wait(run)
  }

  dispose(): void {
    clearTimeout(this.#timer)
    this.#run?.abort()
    this.#run = undefined
  }

  #wait(run: AbortController): void {
    const { intervalMs } = this
    this.#timer = setTimeout(() => void this.#tick(run), typeof intervalMs === 'number' ? intervalMs : intervalMs())
  }

  async #tick(run: AbortController): Promise<void> {
    let next: 'again' | 'done' = 'again'
    try {
      next = await this.poll(run.signal)
    } catch (error) {
      if (!run.signal.aborted) reportError('poller', error)
    }
    if (run.signal.aborted) return
    if (next === 'again') this.#wait(run)
    else this.dispose()
  }
}
