import { reportError } from '../../kernel/error_reporting'

/** Maximum number of tiles, and of all other responses. Enough for the surroundings of some cameras, in about 30 MB. */
const maxResponses = 600

const isTile = (url: string): boolean => /\/\d+\/\d+\/\d+/.test(url)

interface OpenedCache {
  readonly cache: Cache
  /** The URLs of all cached responses, the oldest one first. */
  readonly urls: Set<string>
}

/**
 * Stores the latest responses of the map services on the phone, for when the connection fails or hangs. The browser's
 * own cache isn't enough: it removes an outdated entry if the request that renews it is aborted. If the phone's storage
 * fails, maps work without this cache.
 */
export class MapServiceResponseCache {
  #name: string | undefined
  #opened: Promise<OpenedCache | undefined> | undefined
  #isErrorReported = false

  constructor(private readonly maxResponses: number) {}

  async has(url: string): Promise<boolean> {
    return (await this.#open())?.urls.has(url) ?? false
  }

  async get(url: string): Promise<Response | undefined> {
    const opened = await this.#open()
    return opened?.cache.match(url).catch(error => this.#recoverFrom(error))
  }

  async add(url: string, body: Blob, headers: Headers): Promise<void> {
    const opened = await this.#open()
    if (!opened) return
    const { cache, urls } = opened
    urls.delete(url)
    urls.add(url)
    // Tiles only replace other tiles. Without the map's style, fonts and icons, no tile could be drawn.
    const sameKind = [...urls].filter(other => isTile(other) === isTile(url))
    const [oldest] = sameKind
    if (sameKind.length > this.maxResponses && oldest !== undefined) {
      urls.delete(oldest)
      await cache.delete(oldest).catch(() => {})
    }
    await cache.put(url, new Response(body, { headers })).catch(error => {
      urls.delete(url)
      if (!(error instanceof DOMException && error.name === 'QuotaExceededError')) this.#recoverFrom(error)
    })
  }

  /**
   * Uses the browser cache with this name from now on. Each user has their own, since the responses tell where their
   * cameras are. Undefined while nobody is signed in: then nothing is stored.
   */
  moveTo(name: string | undefined): void {
    this.#name = name
    this.#opened = undefined
  }

  #open(): Promise<OpenedCache | undefined> {
    if (this.#name === undefined) return Promise.resolve(undefined)
    this.#opened ??= openCache(this.#name).catch(error => this.#recoverFrom(error))
    return this.#opened
  }

  /** iPhones may cut off the cache while the app is in the background, so the next call opens it again. */
  #recoverFrom(error: unknown): undefined {
    this.#opened = undefined
    // A map loads hundreds of tiles, and each of them may fail.
    if (!this.#isErrorReported) reportError('map cache', error)
    this.#isErrorReported = true
  }
}

async function openCache(name: string): Promise<OpenedCache> {
  const cache = await caches.open(name)
  return { cache, urls: new Set((await cache.keys()).map(({ url }) => url)) }
}

export const mapServiceResponses = new MapServiceResponseCache(maxResponses)
