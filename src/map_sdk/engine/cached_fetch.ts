import { firstValueFrom, fromEvent, race, timer } from 'rxjs'
import { getRetryPauseMs } from '../../utils/retry_pause'
import { mapServiceResponses } from './map_service_response_cache'

/** The service has responded with an error. */
export class MapServiceError extends Error {
  constructor(
    readonly status: number,
    path: string,
  ) {
    super(`Map service: ${status} for ${path}`)
  }

  /** Whether a retry would fail, too, for example because the service refuses the access key. */
  get isFinal(): boolean {
    return this.status >= 400 && this.status < 500 && ![408, 425, 429].includes(this.status)
  }
}

/** Thrown when a host has sent no data for too long. */
class IdleTimeoutError extends Error {}

const idleLimitMs = 6000
/** A cached response is used if the host hasn't responded within this time. */
const cachedAfterMs = 2000
/** For this long after a failure, cached responses are used without trying the host first. */
const failureMemoryMs = 10_000
/** A response this fast may come from the browser's cache, so it says nothing about the connection. */
const cacheResponseMs = 200

/** When each host last sent data, and when a request to it last failed without a response. */
const lastDataAt = new Map<string, number>()
const lastFailureAt = new Map<string, number>()

/** Suffix for URLs whose data is soon outdated, such as weather. Outdated responses are never used for them. */
export const urlSuffixDisablingCacheFallback = '#live'

/**
 * Loads a URL. Resolves when the response is complete. If the host can't be reached or has a temporary problem, uses an
 * outdated response from the cache, since an old map is better than none.
 */
export async function fetchWithCacheFallback(
  url: string,
  signal: AbortSignal,
  headers: HeadersInit = {},
): Promise<Response> {
  const { host } = new URL(url)
  const startedAt = performance.now()
  let responseLimitMs = idleLimitMs
  const get = (cache: RequestCache) =>
    fetchWithIdleLimit(url, { signal, headers, cache, responseLimitMs: () => responseLimitMs, startedAt })
  if (url.endsWith(urlSuffixDisablingCacheFallback)) return get('default')
  const hasFailedRecently = startedAt - (lastFailureAt.get(host) ?? Number.NEGATIVE_INFINITY) < failureMemoryMs
  if (hasFailedRecently || !navigator.onLine) return (await mapServiceResponses.get(url)) ?? get('force-cache')
  void mapServiceResponses.has(url).then(isCached => {
    if (isCached) responseLimitMs = cachedAfterMs
  })
  try {
    return await get('default')
  } catch (error) {
    const hasResponded = error instanceof MapServiceError
    if (signal.aborted || (hasResponded && error.isFinal)) throw error
    // After an error response, other requests still try the host first: the error may concern a single tile.
    if (!hasResponded) lastFailureAt.set(host, performance.now())
    const cached = await mapServiceResponses.get(url)
    if (cached) return cached
    // After a timeout, the browser's cache can't help: the browser removed the old response when the request was
    // aborted.
    if (hasResponded || error instanceof IdleTimeoutError) throw error
    return get('force-cache')
  }
}

interface FetchOptions {
  readonly signal: AbortSignal
  readonly headers: HeadersInit
  readonly cache: RequestCache
  /** Returns how long the host may be silent before the response begins. */
  readonly responseLimitMs: () => number
  readonly startedAt: number
}

/**
 * Loads a URL. Gives up when the host has sent no data for a while. Data for other requests also counts, since some
 * requests have to wait on a slow connection. Errors contain the URL's path without the query, which has access keys.
 */
async function fetchWithIdleLimit(url: string, { signal, headers, cache, responseLimitMs, startedAt }: FetchOptions) {
  const { host, pathname } = new URL(url)
  const idleTimeout = new AbortController()
  let getLimitMs = responseLimitMs
  let lastActivityAt = startedAt
  const idleCheck = setInterval(() => {
    const idleMs = performance.now() - Math.max(lastActivityAt, lastDataAt.get(host) ?? 0)
    if (idleMs > getLimitMs()) idleTimeout.abort(new IdleTimeoutError(`Map service: no data for ${pathname}`))
  }, 500)
  const recordActivity = () => {
    lastActivityAt = performance.now()
    if (lastActivityAt - startedAt > cacheResponseMs) lastDataAt.set(host, lastActivityAt)
  }
  try {
    const response = await fetch(url, { headers, signal: AbortSignal.any([signal, idleTimeout.signal]), cache })
    getLimitMs = () => idleLimitMs
    recordActivity()
    if (!response.ok) throw new MapServiceError(response.status, pathname)
    // HTML isn't map data. It comes from the login page of a guest network (captive portal).
    if (response.headers.get('Content-Type')?.startsWith('text/html')) throw new MapServiceError(511, pathname)
    const activityRecorder = new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, controller) {
        recordActivity()
        controller.enqueue(chunk)
      },
    })
    const body = await new Response(response.body?.pipeThrough(activityRecorder)).blob()
    if (!url.endsWith(urlSuffixDisablingCacheFallback)) void mapServiceResponses.add(url, body, response.headers)
    return new Response(body, { headers: response.headers })
  } finally {
    clearInterval(idleCheck)
  }
}

/** The pauses grow slowly, so that the map comes back soon after a short failure. */
const retryPauses = { firstMs: 500, growth: 1.6, longestMs: 40_000 }

/**
 * Waits before a retry. Each pause is longer than the previous one, up to a limit, but ends early when the phone is
 * online again. Rejects if aborted.
 */
export async function waitBeforeRetry(previousRetries: number, signal: AbortSignal): Promise<void> {
  const pause = timer(getRetryPauseMs(previousRetries, retryPauses))
  await firstValueFrom(race(pause, fromEvent(window, 'online'), fromEvent(signal, 'abort')))
  signal.throwIfAborted()
}
