import { firstValueFrom, fromEvent, race, timer } from 'rxjs'

/** The service has answered, but not with what was asked for. */
export class MapServiceError extends Error {
  constructor(
    readonly status: number,
    path: string,
  ) {
    super(`Map service: ${status} for ${path}`)
  }

  /** Asking again can't help. */
  get isFinal(): boolean {
    return this.status >= 400 && this.status < 500 && ![408, 425, 429].includes(this.status)
  }
}

const silenceMs = 6000
/** When each host was last heard. */
const heard = new Map<string, number>()

/**
 * Gets the whole answer, however long it takes, unless the host falls silent: on a thin line many answers wait for each
 * other, while on a dead one none of them moves. What fails is told without the query, which carries keys.
 */
export async function request(url: string, signal: AbortSignal, headers: HeadersInit = {}): Promise<Response> {
  const { host, pathname } = new URL(url)
  const asked = Date.now()
  const silence = new AbortController()
  const watch = setInterval(() => {
    const silentMs = Date.now() - Math.max(asked, heard.get(host) ?? 0)
    if (silentMs > silenceMs) silence.abort(new Error(`Map service: silent for ${pathname}`))
  }, 1000)
  const note = () => heard.set(host, Date.now())
  try {
    const response = await fetch(url, {
      headers,
      signal: AbortSignal.any([signal, silence.signal]),
      // Without a signal old land is better than none.
      cache: navigator.onLine ? 'default' : 'force-cache',
    })
    note()
    if (!response.ok) throw new MapServiceError(response.status, pathname)
    // A guest network shows its own page instead until one has signed in there.
    if (response.headers.get('Content-Type')?.startsWith('text/html')) throw new MapServiceError(511, pathname)
    const listening = new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, controller) {
        note()
        controller.enqueue(chunk)
      },
    })
    const body = await new Response(response.body?.pipeThrough(listening)).blob()
    return new Response(body, { headers: response.headers })
  } finally {
    clearInterval(watch)
  }
}

const longestPauseMs = 8000

/** Waits before another try: longer each time, but not a moment longer than until the phone has a line again. */
export async function pauseBefore(tryNumber: number, signal: AbortSignal): Promise<void> {
  const ms = Math.min(longestPauseMs, 500 * 2 ** tryNumber)
  await firstValueFrom(race(timer(ms), fromEvent(window, 'online'), fromEvent(signal, 'abort')))
  signal.throwIfAborted()
}
