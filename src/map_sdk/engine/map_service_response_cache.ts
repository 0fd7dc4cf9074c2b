import { reportError } from '../../kernel/error_reporting'

const cacheName = 'map'
/** Enough for the surroundings of some cameras, in about 30 MB. */
const maxResponses = 600

interface OpenedCache {
  readonly cache: Cache
  /** The URLs of all cached responses. The oldest one is first, and is removed first when the cache is full. */
  readonly urls: Set<string>
}

/**
 * Stores the latest responses of the map services on the phone, for when the connection fails or hangs. The browser's
 * own cache isn't enough: it removes an outdated entry if the request that renews it is aborted. If the phone's storage
 * fails, maps work without this cache.
 */
export class MapServiceResponseCache {
  #opened: Promise<OpenedCache | undefined> | undefined

  constructor(private readonly maxResponses: number) {}

  async get(url: string): Promise<Response | undefined> {
    const opened = await this.#open()
    return opened?.urls.has(url) ? opened.cache.match(url).catch(() => undefined) : undefined
  }

  async add(url: string, body: Blob, headers: Headers): Promise<void> {
    const opened = await this.#open()
    if (!opened) return
    const { cache, urls } = opened
    urls.delete(url)
    urls.add(url)
    const [oldest] = urls
    if (urls.size > this.maxResponses && oldest !== undefined) {
      urls.delete(oldest)
      await cache.delete(oldest).catch(() => {})
    }
    // Fails if the phone's storage is full.
    await cache.put(url, new Response(body, { headers })).catch(() => urls.delete(url))
  }

  /** Deletes all responses, since they tell where the user's cameras are. */
  async clear(): Promise<void> {
    this.#opened = undefined
    await globalThis.caches?.delete(cacheName)
  }

  #open(): Promise<OpenedCache | undefined> {
    this.#opened ??= openCache().catch(error => {
      reportError('map cache', error)
      return undefined
    })
    return this.#opened
  }
}

async function openCache(): Promise<OpenedCache> {
  const cache = await caches.open(cacheName)
  return { cache, urls: new Set((await cache.keys()).map(({ url }) => url)) }
}

export const mapServiceResponses = new MapServiceResponseCache(maxResponses)
