import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../../kernel/state'

/**
 * Runs an asynchronous task that can be stopped. If the task is already running, `run` returns the promise of that run.
 */
export class AbortableTask<T> {
  readonly #running = new BehaviorSubject<Promise<T> | undefined>(undefined)
  readonly running: ObservableValue<Promise<T> | undefined> = this.#running
  #stopping = new AbortController()

  constructor(private readonly work: (signal: AbortSignal) => Promise<T>) {}

  run(): Promise<T> {
    const { value } = this.#running
    if (value) return value
    this.#stopping = new AbortController()
    const run = this.work(this.#stopping.signal).finally(() => this.#running.next(undefined))
    this.#running.next(run)
    return run
  }

  stop(): void {
    this.#stopping.abort()
  }
}
