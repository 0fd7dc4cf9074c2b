import { AppLogger } from '../diagnostics/app_logger'
import { reportError, reportWarning } from '../kernel/error_reporting'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { ClearCacheUseCase } from '../storage/clear_cache_use_case'
import { waitForResultOrTimeout } from '../utils/wait_for_result_or_timeout'
import { ImageCacheEvictionPolicy } from './image_cache_eviction'
import { maxCachedPictures, pictureCacheName } from './picture_cache_limits'

/** How long to wait for a response of the browser's cache: usually, and after it has failed to respond. */
const responseTimeoutMs = { usual: 3000, afterSilence: 300 }

/**
 * Stores images in the browser's cache. If this fails, images are downloaded again when needed. If the phone's storage
 * is full, older images give way, so that the app can still store more important data.
 */
export class PictureCache {
  static readonly provided = provideWhileAppIsOpen(get => {
    const cache = new PictureCache()
    get(ClearCacheUseCase).register('pictures', () => cache.clear())
    return cache
  })

  readonly #evictionPolicy = new ImageCacheEvictionPolicy({
    delete: keys => this.#delete(keys),
    deleteOldest: async () => void (await this.#deleteOldest(total => Math.max(0, total - maxCachedPictures))),
  })
  #cache: Promise<Cache> | undefined
  #owner = {}
  #isSilent = false
  #freeingSpace: Promise<void> | undefined

  /**
   * Changes with each `clear`. Read it before a download and pass it to `write`. If the cache was cleared meanwhile,
   * `write` ignores the image, which may belong to the previous user.
   */
  get owner(): object {
    return this.#owner
  }

  async read(key: string): Promise<Blob | undefined> {
    const { owner } = this
    try {
      const blob = await this.#run(async cache => (await cache.match(key))?.blob())
      if (!blob?.size) return undefined
      if (owner === this.owner) this.#evictionPolicy.recordUse(key)
      return blob
    } catch (error) {
      this.#recoverFrom(error, 'read')
      return undefined
    }
  }

  async write(key: string, picture: Blob, owner: object): Promise<void> {
    if (owner !== this.owner) return
    try {
      await this.#run(async cache => {
        // If the cache took long to open, the user may have signed out meanwhile.
        if (owner === this.owner) await cache.put(key, new Response(picture))
      })
      if (owner === this.owner) this.#evictionPolicy.recordUse(key)
    } catch (error) {
      if (error instanceof DOMException && error.name === 'QuotaExceededError') this.#freeSpace()
      else this.#recoverFrom(error, 'write')
    }
  }

  async delete(key: string): Promise<void> {
    await this.#delete([key]).catch(error => this.#recoverFrom(error, 'delete'))
  }

  /** Rejects if the browser's cache doesn't respond. The next start then clears it again: see `ClearCacheUseCase`. */
  async clear(): Promise<void> {
    this.#cache = undefined
    this.#owner = {}
    await Promise.all([this.#deleteAll(), this.#evictionPolicy.clear()])
  }

  async #deleteAll(): Promise<void> {
    const deletion = globalThis.caches?.delete(pictureCacheName).then(() => true)
    const isDone = deletion === undefined || (await waitForResultOrTimeout(deletion, responseTimeoutMs.usual))
    if (!isDone) throw new Error('The picture cache doesn’t respond')
  }

  /** Deletes the half of the images that was cached first. */
  #freeSpace(): void {
    const free = async () => {
      const count = await this.#deleteOldest(total => Math.ceil(total / 2))
      if (count > 0) AppLogger.i(`The phone’s storage is full: deleted ${count} cached images`)
    }
    // Many images are written at the same time. Only the first failure deletes images.
    this.#freeingSpace ??= free()
      .catch(error => this.#recoverFrom(error, 'free space'))
      .finally(() => {
        this.#freeingSpace = undefined
      })
  }

  /** Deletes the images that were cached first. Resolves to their number. */
  async #deleteOldest(countOf: (total: number) => number): Promise<number> {
    const cache = await this.#open()
    const requests = await cache.keys()
    const oldest = requests.slice(0, countOf(requests.length))
    await Promise.all(oldest.map(request => cache.delete(request)))
    return oldest.length
  }

  async #delete(keys: readonly string[]): Promise<void> {
    const cache = await this.#open()
    await Promise.all(keys.map(key => cache.delete(key)))
  }

  /**
   * Resolves to undefined if the cache doesn't respond, which may happen on iPhones after a while in the background. The
   * next calls open the cache again, and only wait for a moment until it responds.
   */
  async #run<T>(work: (cache: Cache) => Promise<T>): Promise<T | undefined> {
    const timeoutMs = this.#isSilent ? responseTimeoutMs.afterSilence : responseTimeoutMs.usual
    const response = this.#open()
      .then(work)
      .then(result => {
        this.#isSilent = false
        return { result }
      })
    const received = await waitForResultOrTimeout(response, timeoutMs)
    if (received) return received.result
    if (!this.#isSilent) reportWarning('The picture cache doesn’t respond')
    this.#isSilent = true
    this.#cache = undefined
    return undefined
  }

  /** iPhones may cut off the cache while the app is in the background, so the next call opens it again. */
  #recoverFrom(error: unknown, where: string): void {
    this.#cache = undefined
    reportError(`picture cache: ${where}`, error)
  }

  #open(): Promise<Cache> {
    this.#cache ??= caches.open(pictureCacheName)
    return this.#cache
  }
}
