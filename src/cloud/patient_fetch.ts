import { AppFailure } from '../kernel/failure'
import type { Value } from '../kernel/state'

/** What a try needs to know of the phone's connection. */
export interface Line {
  readonly online: Value<boolean>
  /** Of a line that is back: what was on it is lost. One that has only answered late still brings it. */
  readonly wasDead: boolean
  /** Whether there is any network at all: without one nothing leaves the phone. */
  readonly hasNetwork: boolean
  /** To be told when nothing comes: asks whether anything answers at all. */
  suspect(): void
  /** To be told of each piece that comes: a full line answers nobody quickly, and is no dead one. */
  heard(): void
}

/** How long a try waits for the next byte. However long a whole answer takes, it may come. */
const silenceLimitMs = 15_000
const suspiciousMs = 3000

interface PatientOptions {
  /** What is awaited, for logs. */
  readonly about: string
  /** Whether it only asks: then it's sent again by itself when the line is back. */
  readonly isQuestion: boolean
  /** Much that is sent fills a thin line, on which nobody is answered quickly then: a silence is no sign of a dead one. */
  readonly isUpload?: boolean
  readonly silenceMs?: number | undefined
  readonly line?: Line | undefined
  readonly signal?: AbortSignal | undefined
}

/**
 * Fetches and reads an answer, and gives it up only when nothing has come for a while. A try that was under way while
 * the line was dead, and has heard nothing since, ends as soon as the line is back.
 */
export async function fetchPatiently<T>(
  url: string | URL,
  init: RequestInit,
  read: (response: Response) => Promise<T>,
  { about, isQuestion, isUpload = false, silenceMs = silenceLimitMs, line, signal }: PatientOptions,
): Promise<T> {
  for (;;) {
    const ear = new Ear(silenceMs, line, isUpload)
    try {
      const any = signal ? AbortSignal.any([signal, ear.signal]) : ear.signal
      const response = await fetch(url, { ...init, signal: any })
      return await read(ear.listenTo(response))
    } catch (cause) {
      if (signal?.aborted) throw new AppFailure('cancelled', `${about} was cancelled`, { cause })
      if (isQuestion && ear.signal.reason === 'back') continue
      if (ear.signal.aborted) throw new AppFailure('timedOut', `${about} got no answer in time`, { cause })
      if (cause instanceof AppFailure) throw cause
      throw new AppFailure('unreachable', `${about} found no connection`, { cause })
    } finally {
      ear.close()
    }
  }
}

/** Listens for the bytes of one try. Its signal ends the try when there is nothing more to hope for. */
class Ear {
  readonly #silence = new AbortController()
  readonly #doubt: ReturnType<typeof setTimeout> | undefined
  readonly #watching: { unsubscribe(): void } | undefined
  #limit: ReturnType<typeof setTimeout> | undefined
  /** Since the line was last seen to be dead. */
  #hasHeard = true

  constructor(
    private readonly silenceMs: number,
    private readonly line: Line | undefined,
    isUpload: boolean,
  ) {
    this.#wait()
    if (!isUpload) this.#doubt = setTimeout(() => line?.suspect(), suspiciousMs)
    this.#watching = line?.online.subscribe(isOnline => {
      if (!isOnline) this.#hasHeard &&= isUpload && line.hasNetwork
      else if (!this.#hasHeard && line.wasDead) this.#silence.abort('back')
    })
  }

  get signal(): AbortSignal {
    return this.#silence.signal
  }

  /** The same answer, which tells of each piece that arrives. */
  listenTo(response: Response): Response {
    this.#hear()
    const { status, statusText, headers } = response
    // An answer without content has a body in Chromium all the same, and none can be made like it.
    if (!response.body || status === 204 || status === 205) return response
    const pieces = new TransformStream<Uint8Array, Uint8Array>({
      transform: (piece, controller) => {
        this.#hear()
        controller.enqueue(piece)
      },
    })
    return new Response(response.body.pipeThrough(pieces), { status, statusText, headers })
  }

  close(): void {
    clearTimeout(this.#limit)
    clearTimeout(this.#doubt)
    this.#watching?.unsubscribe()
  }

  #hear(): void {
    this.#hasHeard = true
    this.line?.heard()
    clearTimeout(this.#doubt)
    this.#wait()
  }

  #wait(): void {
    clearTimeout(this.#limit)
    this.#limit = setTimeout(() => this.#silence.abort('silence'), this.silenceMs)
  }
}
