import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../../kernel/state'

/** Counts the watched seconds. Uses the clock instead of counting timer events, since a phone's timers can be late. */
export class VideoTimer {
  readonly #seconds = new BehaviorSubject(0)
  #state: 'idle' | 'running' | 'paused' = 'idle'
  #tickMs = 1000
  /** The elapsed part of the current second. */
  #passedMs = 0
  #since = 0
  #timer: ReturnType<typeof setTimeout> | undefined

  get seconds(): ObservableValue<number> {
    return this.#seconds
  }

  get isActive(): boolean {
    return this.#state !== 'idle'
  }

  start(tickMs = 1000): void {
    this.#tickMs = tickMs
    this.#passedMs = 0
    this.#run()
  }

  pause(): void {
    if (this.#state !== 'running') return
    this.#passedMs += performance.now() - this.#since
    this.#state = 'paused'
    clearTimeout(this.#timer)
  }

  resume(): void {
    if (this.#state === 'paused') this.#run()
  }

  /** Stops counting, but keeps the counted seconds. */
  stop(): void {
    this.#state = 'idle'
    clearTimeout(this.#timer)
  }

  reset(): void {
    this.stop()
    this.#seconds.next(0)
  }

  dispose(): void {
    this.stop()
  }

  #run(): void {
    this.#state = 'running'
    this.#since = performance.now()
    this.#wait()
  }

  #wait(): void {
    clearTimeout(this.#timer)
    const passedMs = this.#passedMs + performance.now() - this.#since
    this.#timer = setTimeout(() => this.#tick(), Math.max(0, this.#tickMs - passedMs))
  }

  /**
   * Emits each second that has passed. If the timer is late, several seconds may have passed. Each of them is still
   * emitted, because some actions happen at a certain second.
   */
  #tick(): void {
    const now = performance.now()
    this.#passedMs += now - this.#since
    this.#since = now
    while (this.#passedMs >= this.#tickMs && this.#state === 'running') {
      this.#passedMs -= this.#tickMs
      this.#seconds.next(this.#seconds.value + 1)
    }
    if (this.#state === 'running') this.#wait()
  }
}

/**
 * Returns how many milliseconds a second of the timer lasts. The camera starts counting before the app is connected,
 * so the app counts a little faster to catch up.
 */
export function getLiveViewTimerIntervalMs(connectingMs: number, sessionSeconds: number): number {
  return connectingMs > 9999 ? 1000 : 1000 - Math.floor(connectingMs / sessionSeconds)
}
