/** Waits for something that should have happened by then. */
class Watchdog {
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly afterMs: number,
    private readonly onTimeout: () => void,
  ) {}

  get isWaiting(): boolean {
    return this.#timer !== undefined
  }

  wait(): void {
    this.rest()
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      this.onTimeout()
    }, this.afterMs)
  }

  rest(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}

/** Gives up on a connection that was there and has been lost for five seconds. */
export class LiveViewReconnectTimeoutController {
  #wasConnected = false
  readonly #watchdog: Watchdog

  constructor(onTimeout: () => void) {
    this.#watchdog = new Watchdog(5000, onTimeout)
  }

  onState(state: RTCPeerConnectionState): void {
    if (state === 'connected') this.#wasConnected = true
    if (state === 'connected' || state === 'closed') this.#watchdog.rest()
    const isLost = state === 'disconnected' || state === 'failed'
    if (isLost && this.#wasConnected && !this.#watchdog.isWaiting) this.#watchdog.wait()
  }

  dispose(): void {
    this.#watchdog.rest()
  }
}

/** Begins anew when a connection has been coming about for half a minute. */
export class LiveViewConnectingTimeoutController {
  readonly #watchdog: Watchdog

  constructor(onTimeout: () => void) {
    this.#watchdog = new Watchdog(30_000, onTimeout)
  }

  onState(state: RTCPeerConnectionState): void {
    if (state === 'connecting') this.#watchdog.wait()
    else if (state !== 'new') this.#watchdog.rest()
  }

  dispose(): void {
    this.#watchdog.rest()
  }
}

/** Begins anew when a connection has come up and still shows nothing after a while. */
export class RenderingWatchdog {
  readonly #watchdog: Watchdog

  constructor(afterMs: number, onTimeout: () => void) {
    this.#watchdog = new Watchdog(afterMs, onTimeout)
  }

  onConnected(isRendering: boolean): void {
    if (!isRendering) this.#watchdog.wait()
  }

  /** It shows something, or there is no connection any more that could. */
  rest(): void {
    this.#watchdog.rest()
  }

  dispose(): void {
    this.#watchdog.rest()
  }
}
