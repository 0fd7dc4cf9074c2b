import { AppFailure } from '../kernel/failure'
import type { ObservableValue } from '../kernel/state'

/** Tells requests whether the server can be reached. In turn, requests report whether they receive data. */
export interface ServerConnectionMonitor {
  readonly online: ObservableValue<boolean>
  /** Whether requests that were sent before the last reconnect are lost. False if the connection was only slow. */
  readonly lostRequests: boolean
  /** Whether the phone reports a network. Without one, no request can be sent. */
  readonly hasNetwork: boolean
  /** Checks whether the connection is alive. Call this when no data arrives. */
  reportSlowResponse(): void
  /** Reports that data has arrived, so the connection works. Call this for each chunk. */
  reportData(): void
}

/** Idle timeout: a request fails if no data arrives for this long. The whole response may take as long as it needs. */
const defaultIdleTimeoutMs = 15_000
const slowAfterMs = 3000

interface FetchOptions {
  /** Describes the request in error messages. */
  readonly about: string
  /** Whether the request only reads data. If so, it's repeated automatically after a lost connection. */
  readonly isReadOnly: boolean
  /**
   * Whether the request uploads data. On a slow connection, an upload may keep other data from arriving, so missing
   * data doesn't mean that the connection is dead.
   */
  readonly isUpload?: boolean
  readonly idleTimeoutMs?: number | undefined
  readonly connection?: ServerConnectionMonitor | undefined
  readonly signal?: AbortSignal | undefined
}

/**
 * Like `fetch`, but with an idle timeout: a request fails if no data arrives for a while, but its total duration is
 * unlimited. If the phone was offline while a request waited for data, the response is probably lost. So the request
 * is aborted as soon as the phone is online again, and repeated if it only reads data. A change gets a few more seconds,
 * since the server may still be working on it.
 */
export async function fetchWithIdleTimeout<T>(
  url: string | URL,
  init: RequestInit,
  read: (response: Response) => Promise<T>,
  { about, idleTimeoutMs = defaultIdleTimeoutMs, connection, signal, ...kind }: FetchOptions,
): Promise<T> {
  for (;;) {
    const watcher = new IdleWatcher(idleTimeoutMs, connection, kind)
    try {
      const any = signal ? AbortSignal.any([signal, watcher.signal]) : watcher.signal
      const response = await fetch(url, { ...init, signal: any })
      return await read(watcher.watch(response))
    } catch (cause) {
      if (signal?.aborted) throw new AppFailure('cancelled', `${about} was cancelled`, { cause })
      if (kind.isReadOnly && watcher.signal.reason === 'back') continue
      if (watcher.signal.aborted) throw new AppFailure('timedOut', `${about} got no answer in time`, { cause })
      if (cause instanceof AppFailure) throw cause
      throw new AppFailure('unreachable', `${about} found no connection`, { cause })
    } finally {
      watcher.close()
    }
  }
}

/**
 * Watches whether data arrives for one request. `signal` aborts the request if no data arrives for too long. If the
 * response was probably lost with the connection, `signal` aborts the request soon after the phone is online again.
 */
class IdleWatcher {
  readonly #abort = new AbortController()
  /** Reports a slow response. After a reconnect, it aborts the request instead. */
  #slowTimer: ReturnType<typeof setTimeout> | undefined
  readonly #subscription: { unsubscribe(): void } | undefined
  #idleTimer: ReturnType<typeof setTimeout> | undefined
  /** Whether data has arrived since the connection was last lost. */
  #hasData = true

  constructor(
    private readonly silenceMs: number,
    private readonly connection: ServerConnectionMonitor | undefined,
    { isReadOnly, isUpload = false }: Pick<FetchOptions, 'isReadOnly' | 'isUpload'>,
  ) {
    this.#restartTimer()
    if (!isUpload) this.#slowTimer = setTimeout(() => connection?.reportSlowResponse(), slowAfterMs)
    this.#subscription = connection?.online.subscribe(isOnline => {
      if (!isOnline) this.#hasData &&= isUpload && connection.hasNetwork
      else if (!this.#hasData && connection.lostRequests) this.#abortAsLost(isReadOnly ? 0 : slowAfterMs)
    })
  }

  get signal(): AbortSignal {
    return this.#abort.signal
  }

  /** Returns a response with the same content, which reports each chunk of data that arrives. */
  watch(response: Response): Response {
    this.#onData()
    const { status, statusText, headers } = response
    // Responses with these statuses have no content. Chromium provides a body for them nevertheless, but `new Response`
    // would throw if it got one.
    if (!response.body || status === 204 || status === 205) return response
    const pieces = new TransformStream<Uint8Array, Uint8Array>({
      transform: (piece, controller) => {
        this.#onData()
        controller.enqueue(piece)
      },
    })
    return new Response(response.body.pipeThrough(pieces), { status, statusText, headers })
  }

  close(): void {
    clearTimeout(this.#idleTimer)
    clearTimeout(this.#slowTimer)
    this.#subscription?.unsubscribe()
  }

  /** Aborts the request if no data arrives within this time. */
  #abortAsLost(afterMs: number): void {
    clearTimeout(this.#slowTimer)
    this.#slowTimer = setTimeout(() => this.#abort.abort('back'), afterMs)
  }

  #onData(): void {
    this.#hasData = true
    this.connection?.reportData()
    clearTimeout(this.#slowTimer)
    this.#restartTimer()
  }

  #restartTimer(): void {
    clearTimeout(this.#idleTimer)
    this.#idleTimer = setTimeout(() => this.#abort.abort('silence'), this.silenceMs)
  }
}
