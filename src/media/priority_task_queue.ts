import { AppFailure } from '../kernel/failure'
import { compareRequestPriorities, type RequestPriority } from './request_priority'

interface WaitingTask {
  readonly priority: RequestPriority
  readonly start: () => Promise<unknown>
}

/**
 * The error of all canceled tasks. It is created only once, since scrolling a list cancels dozens of requests at the
 * same time.
 */
export const canceledImageRequestError = new AppFailure('cancelled', 'A picture is no longer wanted')

/** Queue that runs a limited number of tasks at once, by priority. */
export class PriorityTaskQueue {
  readonly #waiting: WaitingTask[] = []
  #active = 0

  constructor(private readonly mostAtOnce: number) {}

  /** Queues a task. Aborting removes it if it hasn't started. */
  run<T>(priority: RequestPriority, signal: AbortSignal, work: () => Promise<T>): Promise<T> {
    return new Promise((resolve, reject) => {
      const start = () => {
        const done = work()
        resolve(done)
        return done
      }
      const request = { priority, start }
      const position = this.#waiting.findIndex(other => compareRequestPriorities(priority, other.priority) < 0)
      this.#waiting.splice(position < 0 ? this.#waiting.length : position, 0, request)
      signal.addEventListener('abort', () => {
        const index = this.#waiting.indexOf(request)
        if (index < 0) return
        this.#waiting.splice(index, 1)
        reject(canceledImageRequestError)
      })
      this.#startNext()
    })
  }

  #startNext(): void {
    if (this.#active >= this.mostAtOnce) return
    const next = this.#waiting.shift()
    if (!next) return
    this.#active++
    const onEnd = () => {
      this.#active--
      this.#startNext()
    }
    next.start().then(onEnd, onEnd)
  }
}
