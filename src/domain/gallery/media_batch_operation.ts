import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'

interface BatchOperationStatus {
  readonly total: number
  readonly processed: number
  readonly isCancelled: boolean
}

/** The maximum number of media in a request. */
const batchSize = 100
const cancelGraceMs = 5000

/** A long operation on many media that reports its progress and can be canceled. */
export class MediaBatchOperation {
  readonly #status: BehaviorSubject<BatchOperationStatus>
  readonly #abort = new AbortController()

  constructor(total: number) {
    this.#status = new BehaviorSubject<BatchOperationStatus>({ total, processed: 0, isCancelled: false })
  }

  get status(): ObservableValue<BatchOperationStatus> {
    return this.#status
  }

  get isCancelled(): boolean {
    return this.#status.value.isCancelled
  }

  /** Aborts a few seconds after the user has canceled the operation. Pass it to the operation's requests. */
  get signal(): AbortSignal {
    return this.#abort.signal
  }

  advance(by: number): void {
    const { total, processed } = this.#status.value
    this.#status.next({ ...this.#status.value, processed: Math.min(total, processed + by) })
  }

  /**
   * Stops after the current batch. The batch's request gets a few seconds to finish, because after an abort the app
   * wouldn't know whether the server has applied it.
   */
  cancel(): void {
    if (this.isCancelled) return
    this.#status.next({ ...this.#status.value, isCancelled: true })
    setTimeout(() => this.#abort.abort(), cancelGraceMs)
  }

  /** Processes the items in sequential batches until one fails or the user cancels. */
  async inBatches<T>(items: readonly T[], work: (batch: readonly T[]) => Promise<void>): Promise<void> {
    for (let at = 0; at < items.length && !this.isCancelled; at += batchSize) {
      const batch = items.slice(at, at + batchSize)
      await work(batch)
      this.advance(batch.length)
    }
  }
}
