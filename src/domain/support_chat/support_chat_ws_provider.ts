import { BehaviorSubject } from 'rxjs'
import { AppLogger } from '../../diagnostics/app_logger'
import type { ObservableValue } from '../../kernel/state'
import type { OpenWebSocketFunction, WebSocketAddress, WebSocketConnection } from '../../platform/web_socket_factory'

export type SupportChatConnectionState = 'off' | 'connecting' | 'connected' | 'pausing'

/** Errors after which `SupportChatWsProvider` stops reconnecting. */
type ConnectionError = 'connectionLost' | 'authFailure'

interface ConnectionEvents {
  onConnected(): void
  onText(text: string): void
  /** Called when an open connection is lost, closed or replaced. */
  onLost(): void
  onError(error: ConnectionError): void
  /** Whether messages or answers are still outstanding. */
  isNeeded(): boolean
}

const handshakeLimitMs = 10_000
const maxAttempts = 5
const normalClosure = 1000
const refusalCodes = [1008, 1011]

const log = (what: string) => AppLogger.i(`[SupportChat/SupportChatWsProvider] ${what}`)

/** The socket connection to the support service. Reconnects a few times after a failure, with increasing delays. */
export class SupportChatWsProvider {
  readonly #state = new BehaviorSubject<SupportChatConnectionState>('off')
  #socket: WebSocketConnection | undefined
  #attempts = 0
  #timer: ReturnType<typeof setTimeout> | undefined
  /** Number of the current connection. Events of earlier connections are ignored. */
  #connectionNumber = 0

  constructor(
    private readonly open: OpenWebSocketFunction,
    private readonly findAddress: () => Promise<WebSocketAddress>,
    private readonly events: ConnectionEvents,
  ) {}

  get state(): ObservableValue<SupportChatConnectionState> {
    return this.#state
  }

  /** Opens a new connection and drops the current one, which may be dead without having reported it. */
  async connect(): Promise<void> {
    log('Connecting to WebSocket')
    this.#drop('connecting')
    const connectionNumber = this.#connectionNumber
    const ifCurrent =
      <A extends unknown[]>(step: (...values: A) => void) =>
      (...values: A) => {
        if (connectionNumber === this.#connectionNumber) step(...values)
      }
    this.#timer = setTimeout(() => this.#onClosed(), handshakeLimitMs)
    try {
      const address = await this.findAddress()
      if (connectionNumber !== this.#connectionNumber) return
      this.#socket = this.open(address, {
        onOpen: ifCurrent(() => this.#onOpened()),
        onText: ifCurrent(text => this.events.onText(text)),
        onClose: ifCurrent(code => this.#onClosed(code)),
      })
    } catch (error) {
      AppLogger.e('[SupportChat/SupportChatWsProvider] Failed to connect WebSocket', error)
      ifCurrent(() => this.#onClosed())()
    }
  }

  /**
   * Connects at once. If this fails, the delays between further attempts start short again. Call this when the phone
   * is online again or the user retries.
   */
  reconnect(): Promise<void> {
    this.#attempts = 0
    return this.connect()
  }

  close(): void {
    if (this.#state.value !== 'off') this.#drop('off')
  }

  /** Closes the connection without calling any event handler. */
  dispose(): void {
    this.#connectionNumber++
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
    const willRetry = code !== normalClosure && !refusalCodes.includes(code ?? 0) && this.#attempts < maxAttempts
    this.#drop(willRetry ? 'pausing' : 'off')
    if (willRetry) {
      const delaySeconds = 2 ** this.#attempts++
      log(`Reconnecting in ${delaySeconds}s (attempt ${this.#attempts}/${maxAttempts})`)
      this.#timer = setTimeout(() => void this.connect(), 1000 * delaySeconds)
    } else if (code !== normalClosure || this.events.isNeeded()) {
      this.events.onError(refusalCodes.includes(code ?? 0) ? 'authFailure' : 'connectionLost')
    }
  }

  /**
   * Ends the current connection without waiting until its socket is closed: if the connection is dead, that takes a
   * minute.
   */
  #drop(next: SupportChatConnectionState): void {
    this.#connectionNumber++
    clearTimeout(this.#timer)
    const wasConnected = this.#state.value === 'connected'
    this.#socket?.close()
    this.#socket = undefined
    this.#state.next(next)
    if (wasConnected) this.events.onLost()
  }
}
