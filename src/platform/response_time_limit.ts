import { waitForResultOrTimeout } from '../utils/wait_for_result_or_timeout'

/** How long to wait for a response: usually, and after a call without a response. */
interface TimeLimits {
  readonly usualMs: number
  readonly afterSilenceMs: number
}

/**
 * Limits the wait for a browser storage that may have stopped responding, which happens on iPhones after a while in the
 * background. After a silence, calls only wait for a moment, until the storage responds again.
 */
export class ResponseTimeLimit {
  #isSilent = false

  constructor(private readonly limits: TimeLimits) {}

  get isSilent(): boolean {
    return this.#isSilent
  }

  /** Resolves to undefined if there is no response in time. */
  async wait<T>(response: Promise<T>): Promise<{ readonly result: T } | undefined> {
    const responded = response.then(
      result => {
        this.#isSilent = false
        return { result }
      },
      error => {
        this.#isSilent = false
        throw error
      },
    )
    const { usualMs, afterSilenceMs } = this.limits
    const received = await waitForResultOrTimeout(responded, this.#isSilent ? afterSilenceMs : usualMs)
    if (!received) {
      this.#isSilent = true
      // Nobody waits for a late error.
      responded.catch(() => {})
    }
    return received
  }
}
