import { AppLogger } from '../diagnostics/app_logger'
import { reportError, reportWarning } from '../kernel/error_reporting'
import { provideWhileSignedIn } from '../kernel/scope'
import { ResponseTimeLimit } from '../platform/response_time_limit'
import { Folder } from '../storage/folder'
import { ImageCacheEvictionPolicy } from './image_cache_eviction'
import { maxCachedPictures } from './picture_cache_limits'

/** The user shouldn't wait long for each image. */
const timeLimits = { usualMs: 3000, afterSilenceMs: 300 }

/**
 * Stores images in the browser's cache. If this fails, images are downloaded again when needed. If the phone's storage
 * is full, older images give way, so that the app can still store more important data.
 */
export class PictureCache {
  static readonly provided = provideWhileSignedIn(get => new PictureCache(get(Folder)))

  readonly #evictionPolicy: ImageCacheEvictionPolicy
  readonly #limit = new ResponseTimeLimit(timeLimits)
  #cache: Promise<Cache> | undefined
  #freeingSpace: Promise<void> | undefined

  constructor(private readonly folder: Pick<Folder, 'name' | 'nameOf'>) {
    this.#evictionPolicy = new ImageCacheEvictionPolicy(folder.name, {
      delete: keys => this.#delete(keys),
      deleteOldest: async () => void (await this.#deleteOldest(total => Math.max(0, total - maxCachedPictures))),
    })
  }

  dispose(): void {
    this.#evictionPolicy.dispose()
  }

  async read(key: string): Promise<Blob | undefined> {
    try {
      const blob = await this.#run(async cache => (await cache.match(key))?.blob())
      if (!blob?.size) return undefined
      this.#evictionPolicy.recordUse(key)
      return blob
    } catch (error) {
      this.#recoverFrom(error, 'read')
      return undefined
    }
  }

  async write(key: string, picture: Blob): Promise<void> {
    try {
      await this.#run(cache => cache.put(key, new Response(picture)))
      this.#evictionPolicy.recordUse(key)
    } catch (error) {
      if (error instanceof DOMException && error.name === 'QuotaExceededError') this.#freeSpace()
      else this.#recoverFrom(error, 'write')
    }
  }

  async delete(key: string): Promise<void> {
    await this.#delete([key]).catch(error => this.#recoverFrom(error, 'delete'))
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
    const { isSilent } = this.#limit
    const received = await this.#limit.wait(this.#open().then(work))
    if (received) return received.result
    if (!isSilent) reportWarning('The picture cache doesn’t respond')
    this.#cache = undefined
    return undefined
  }

  /** iPhones may cut off the cache while the app is in the background, so the next call opens it again. */
  #recoverFrom(error: unknown, where: string): void {
    this.#cache = undefined
    reportError(`picture cache: ${where}`, error)
  }

  #open(): Promise<Cache> {
    this.#cache ??= caches.open(this.folder.nameOf('pictures'))
    return this.#cache
  }
}
