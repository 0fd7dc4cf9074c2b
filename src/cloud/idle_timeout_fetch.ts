import { AppFailure } from '../kernel/failure'
import type { ReadonlyValue } from '../kernel/state'

/** State of the connection to the server, and the signs of life that requests report to it. */
export interface Connection {
  readonly online: ReadonlyValue<boolean>
  /** After a reconnect, whether requests in flight can't get a response any more. False if the connection was only slow. */
  readonly lostRequests: boolean
  /** Whether the phone reports a network. Without one, no request can be sent. */
  readonly hasNetwork: boolean
  /** Call this when no data arrives: checks whether the connection is alive. */
  reportSlowResponse(): void
  /** Call this for each chunk of data that arrives: a busy connection is slow, not dead. */
  reportData(): void
}

/** Idle timeout: time without any data. A response as a whole may take as long as it needs. */
const silenceLimitMs = 15_000
const suspiciousMs = 3000

interface PatientOptions {
  /** Describes the request in error messages. */
  readonly about: string
  /** Whether the request only reads data: then it is repeated after a reconnect. */
  readonly isReadOnly: boolean
  /** An upload can fill a slow connection, so that missing data doesn't mean that the connection is dead. */
  readonly isUpload?: boolean
  readonly idleTimeoutMs?: number | undefined
  readonly line?: Connection | undefined
  readonly signal?: AbortSignal | undefined
}

/**
 * `fetch` with an idle timeout instead of a total one. A request that was in flight while the connection was lost, and has
 * received nothing since, ends as soon as the connection is back.
 */
export async function fetchWithIdleTimeout<T>(
  url: string | URL,
  init: RequestInit,
  read: (response: Response) => Promise<T>,
  { about, isReadOnly, isUpload = false, idleTimeoutMs = silenceLimitMs, line, signal }: PatientOptions,
): Promise<T> {
  for (;;) {
    const watcher = new IdleWatcher(idleTimeoutMs, line, isUpload)
    try {
      const any = signal ? AbortSignal.any([signal, watcher.signal]) : watcher.signal
      const response = await fetch(url, { ...init, signal: any })
      return await read(watcher.watch(response))
    } catch (cause) {
      if (signal?.aborted) throw new AppFailure('cancelled', `${about} was cancelled`, { cause })
      if (isReadOnly && watcher.signal.reason === 'back') continue
      if (watcher.signal.aborted) throw new AppFailure('timedOut', `${about} got no answer in time`, { cause })
      if (cause instanceof AppFailure) throw cause
      throw new AppFailure('unreachable', `${about} found no connection`, { cause })
    } finally {
      watcher.close()
    }
  }
}

/** Watches whether data arrives for one request. Its signal aborts the request after the idle timeout or a reconnect. */
class IdleWatcher {
  readonly #abort = new AbortController()
  readonly #slowTimer: ReturnType<typeof setTimeout> | undefined
  readonly #subscription: { unsubscribe(): void } | undefined
  #idleTimer: ReturnType<typeof setTimeout> | undefined
  /** Whether data has arrived since the connection was last lost. */
  #hasData = true

  constructor(
    private readonly silenceMs: number,
    private readonly line: Connection | undefined,
    isUpload: boolean,
  ) {
    this.#restartTimer()
    if (!isUpload) this.#slowTimer = setTimeout(() => line?.reportSlowResponse(), suspiciousMs)
    this.#subscription = line?.online.subscribe(isOnline => {
      if (!isOnline) this.#hasData &&= isUpload && line.hasNetwork
      else if (!this.#hasData && line.lostRequests) this.#abort.abort('back')
    })
  }

  get signal(): AbortSignal {
    return this.#abort.signal
  }

  /** Returns the same response, whose body reports each chunk that arrives. */
  watch(response: Response): Response {
    this.#onData()
    const { status, statusText, headers } = response
    // In Chromium even these responses have a body, but `new Response` throws for them.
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

  #onData(): void {
    this.#hasData = true
    this.line?.reportData()
    clearTimeout(this.#slowTimer)
    this.#restartTimer()
  }

  #restartTimer(): void {
    clearTimeout(this.#idleTimer)
    this.#idleTimer = setTimeout(() => this.#abort.abort('silence'), this.silenceMs)
  }
}
