import { waitMilliseconds } from '../utils/wait_milliseconds'

/** How long to wait for a response: usually, and after a call without a response. */
interface TimeLimits {
  readonly usualMs: number
  readonly afterSilenceMs: number
}

const steps = 5

/**
 * Waits in several steps, so that the time in which the phone suspends the app hardly counts: until the app continues, no
 * storage can respond. Resolves early if the signal aborts.
 */
export async function waitWhileAppRuns(ms: number, signal: AbortSignal): Promise<void> {
  for (let step = 0; step < steps && !signal.aborted; step++) await waitMilliseconds(ms / steps, signal)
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
    const end = new AbortController()
    const timeout = waitWhileAppRuns(this.#isSilent ? afterSilenceMs : usualMs, end.signal).then(() => undefined)
    try {
      const received = await Promise.race([responded, timeout])
      if (!received) this.#isSilent = true
      return received
    } finally {
      end.abort()
    }
  }
}
