import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'

interface ContinualOperationStatus {
  readonly total: number
  readonly processed: number
  readonly isCancelled: boolean
}

/** The cloud takes so many at once. */
const batchSize = 100
const lastStepMs = 5000

/** Work on many media that takes a while: the user sees how far it has come, and may stop it. */
export class ContinualOperation {
  readonly #status: BehaviorSubject<ContinualOperationStatus>
  readonly #abort = new AbortController()

  constructor(total: number) {
    this.#status = new BehaviorSubject<ContinualOperationStatus>({ total, processed: 0, isCancelled: false })
  }

  get status(): Value<ContinualOperationStatus> {
    return this.#status
  }

  get isCancelled(): boolean {
    return this.#status.value.isCancelled
  }

  /** For the one request that is under way. */
  get signal(): AbortSignal {
    return this.#abort.signal
  }

  advance(by: number): void {
    const { total, processed } = this.#status.value
    this.#status.next({ ...this.#status.value, processed: Math.min(total, processed + by) })
  }

  /** The step under way gets a moment to end: then it is known what has been done and what hasn't. */
  cancel(): void {
    if (this.isCancelled) return
    this.#status.next({ ...this.#status.value, isCancelled: true })
    setTimeout(() => this.#abort.abort(), lastStepMs)
  }

  /** One batch after the other, until one fails or the user stops it. */
  async inBatches<T>(items: readonly T[], work: (batch: readonly T[]) => Promise<void>): Promise<void> {
    for (let at = 0; at < items.length && !this.isCancelled; at += batchSize) {
      const batch = items.slice(at, at + batchSize)
      await work(batch)
      this.advance(batch.length)
    }
  }
}
