/** Calls `onTimeout` if it isn't stopped in time. */
class Watchdog {
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly afterMs: number,
    private readonly onTimeout: () => void,
  ) {}

  get isWaiting(): boolean {
    return this.#timer !== undefined
  }

  start(): void {
    this.stop()
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      this.onTimeout()
    }, this.afterMs)
  }

  stop(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}

/** Reports a connection that was established and has been lost for five seconds. */
export class LiveViewReconnectTimeoutController {
  #wasConnected = false
  readonly #watchdog: Watchdog

  constructor(onTimeout: () => void) {
    this.#watchdog = new Watchdog(5000, onTimeout)
  }

  onState(state: RTCPeerConnectionState): void {
    if (state === 'connected') this.#wasConnected = true
    if (state === 'connected' || state === 'closed') this.#watchdog.stop()
    const isLost = state === 'disconnected' || state === 'failed'
    if (isLost && this.#wasConnected && !this.#watchdog.isWaiting) this.#watchdog.start()
  }

  dispose(): void {
    this.#watchdog.stop()
  }
}

/** Reports a connection that takes more than half a minute to be established. */
export class LiveViewConnectingTimeoutController {
  readonly #watchdog: Watchdog

  constructor(onTimeout: () => void) {
    this.#watchdog = new Watchdog(30_000, onTimeout)
  }

  onState(state: RTCPeerConnectionState): void {
    if (state === 'connecting') this.#watchdog.start()
    else if (state !== 'new') this.#watchdog.stop()
  }

  dispose(): void {
    this.#watchdog.stop()
  }
}

/** Reports a connection that is established but shows no picture after a while. */
export class LiveViewVideoStartTimeoutController {
  readonly #watchdog: Watchdog

  constructor(afterMs: number, onTimeout: () => void) {
    this.#watchdog = new Watchdog(afterMs, onTimeout)
  }

  onConnected(isRendering: boolean): void {
    if (!isRendering) this.#watchdog.start()
  }

  /** Stops waiting for a picture. Call this when there is one, or when the connection has ended. */
  stop(): void {
    this.#watchdog.stop()
  }

  dispose(): void {
    this.#watchdog.stop()
  }
}
