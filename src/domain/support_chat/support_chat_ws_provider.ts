import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import type { Value } from '../../kernel/state'
import type { OpenSocket, SocketAddress, TextSocket } from '../../platform/text_sockets'

export type ConnectionState = 'off' | 'connecting' | 'connected' | 'pausing'

/** Why the line stays down until the user does something about it. */
type ConnectionError = 'connectionLost' | 'authFailure'

export interface ConnectionEvents {
  onConnected(): void
  onText(text: string): void
  /** The line that was open is gone, whatever follows. */
  onLost(): void
  onError(error: ConnectionError): void
}

const handshakeLimitMs = 10_000
const mostAttempts = 5
const normalClosure = 1000
const refusals = [1008, 1011]

const log = (what: string) => AppLogger.i(`[SupportChat/SupportChatWsProvider] ${what}`)

/** The one line to the support service. It comes back by itself after it broke, a few times, each after a longer pause. */
export class SupportChatWsProvider {
  readonly #state = new BehaviorSubject<ConnectionState>('off')
  #socket: TextSocket | undefined
  #attempts = 0
  #timer: ReturnType<typeof setTimeout> | undefined
  /** What an earlier line still tells is of no interest. */
  #line = 0

  constructor(
    private readonly open: OpenSocket,
    private readonly findAddress: () => Promise<SocketAddress>,
    private readonly events: ConnectionEvents,
  ) {}

  get state(): Value<ConnectionState> {
    return this.#state
  }

  /** Takes a new line in place of whatever there is: one that is dead doesn't know it itself. */
  async connect(): Promise<void> {
    log('Connecting to WebSocket')
    this.#letGo('connecting')
    const line = this.#line
    const mine =
      <A extends unknown[]>(step: (...values: A) => void) =>
      (...values: A) => {
        if (line === this.#line) step(...values)
      }
    this.#timer = setTimeout(() => this.#onClosed(), handshakeLimitMs)
    try {
      const address = await this.findAddress()
      if (line !== this.#line) return
      this.#socket = this.open(address, {
        onOpen: mine(() => this.#onOpened()),
        onText: mine(text => this.events.onText(text)),
        onClose: mine(code => this.#onClosed(code)),
      })
    } catch (error) {
      AppLogger.e('[SupportChat/SupportChatWsProvider] Failed to connect WebSocket', error)
      mine(() => this.#onClosed())()
    }
  }

  /** For a phone that has a signal again, and for a user who wants it: all pauses begin anew. */
  connectAnew(): Promise<void> {
    this.#attempts = 0
    return this.connect()
  }

  close(): void {
    if (this.#state.value !== 'off') this.#letGo('off')
  }

  /** For a user who leaves: nobody is told any more. */
  dispose(): void {
    this.#line++
    clearTimeout(this.#timer)
    this.#socket?.close()
  }

  send(frame: object): void {
    this.#socket?.send(JSON.stringify(frame))
  }

  #onOpened(): void {
    log('WebSocket connected successfully')
    clearTimeout(this.#timer)
    this.#attempts = 0
    this.#state.next('connected')
    this.events.onConnected()
  }

  #onClosed(code?: number): void {
    log(code === undefined ? 'WebSocket connection timed out' : `WebSocket connection closed (code: ${code})`)
    const willRetry = code !== normalClosure && !refusals.includes(code ?? 0) && this.#attempts < mostAttempts
    this.#letGo(willRetry ? 'pausing' : 'off')
    if (willRetry) {
      const pauseSeconds = 2 ** this.#attempts++
      log(`Reconnecting in ${pauseSeconds}s (attempt ${this.#attempts}/${mostAttempts})`)
      this.#timer = setTimeout(() => void this.connect(), 1000 * pauseSeconds)
    } else if (code !== normalClosure) {
      this.events.onError(refusals.includes(code ?? 0) ? 'authFailure' : 'connectionLost')
    }
  }

  /** Doesn't wait for the old socket's end: over a dead line that takes a minute. */
  #letGo(next: ConnectionState): void {
    this.#line++
    clearTimeout(this.#timer)
    const wasConnected = this.#state.value === 'connected'
    this.#socket?.close()
    this.#socket = undefined
    this.#state.next(next)
    if (wasConnected) this.events.onLost()
  }
}
