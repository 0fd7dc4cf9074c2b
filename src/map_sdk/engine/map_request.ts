import { firstValueFrom, fromEvent, race, timer } from 'rxjs'
import { RecentResponses } from './recent_responses'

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

/** The host has sent nothing for too long. */
class SilentHostError extends Error {}

const silenceMs = 6000
/** After this long without a response, a recent one is better. */
const recentAfterMs = 2000
/** For this long after a failure, nobody waits for the host in vain again. */
const troubledMs = 10_000
/** A response this quick may come from the cache, and says nothing about the connection. */
const quickMs = 200

/** When each host last sent something, and when it last failed to. */
const heardAt = new Map<string, number>()
const failedAt = new Map<string, number>()

/** Some hundred tiles. */
const recent = new RecentResponses(16 * 1024 * 1024)

/** Ends the address of what is only true now, such as the weather. An outdated response is never used for it. */
export const liveMark = '#live'

/**
 * Resolves with the complete response. While the host can't be reached, an earlier response counts as well: old land is
 * better than none.
 */
export async function request(url: string, signal: AbortSignal, headers: HeadersInit = {}): Promise<Response> {
  const { host } = new URL(url)
  const startedAt = Date.now()
  const get = (cache: RequestCache, responseMs = silenceMs) =>
    getWatched(url, { signal, headers, cache, responseMs, startedAt })
  if (url.endsWith(liveMark)) return get('default')
  const isTroubled = startedAt - (failedAt.get(host) ?? 0) < troubledMs
  if (isTroubled || !navigator.onLine) return recent.get(url) ?? get('force-cache')
  try {
    return await get('default', recent.get(url) && recentAfterMs)
  } catch (error) {
    if (signal.aborted || error instanceof MapServiceError) throw error
    failedAt.set(host, Date.now())
    const former = recent.get(url)
    if (former) return former
    // The aborted request has removed the outdated entry from the browser's cache.
    if (error instanceof SilentHostError) throw error
    return get('force-cache')
  }
}

interface WatchedRequest {
  readonly signal: AbortSignal
  readonly headers: HeadersInit
  readonly cache: RequestCache
  /** How long the host may be silent before the response begins. */
  readonly responseMs: number
  readonly startedAt: number
}

/**
 * Waits for as long as the host sends anything: on a slow connection many responses wait for each other, while on a dead
 * one none of them moves. Errors name the address without its query, which carries keys.
 */
async function getWatched(url: string, { signal, headers, cache, responseMs, startedAt }: WatchedRequest) {
  const { host, pathname } = new URL(url)
  const silence = new AbortController()
  let limitMs = responseMs
  let lastAt = startedAt
  const watch = setInterval(() => {
    const silentMs = Date.now() - Math.max(lastAt, heardAt.get(host) ?? 0)
    if (silentMs > limitMs) silence.abort(new SilentHostError(`Map service: silent for ${pathname}`))
  }, 500)
  const note = () => {
    lastAt = Date.now()
    if (lastAt - startedAt > quickMs) heardAt.set(host, lastAt)
  }
  try {
    const response = await fetch(url, { headers, signal: AbortSignal.any([signal, silence.signal]), cache })
    limitMs = silenceMs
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
    if (!url.endsWith(liveMark)) recent.add(url, body, response.headers)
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
