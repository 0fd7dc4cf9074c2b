import type { Subscription } from 'rxjs'
import { provideWhileSignedIn } from '../kernel/scope'
import { ObjectUrlCreator } from './object_url_creator'

interface Shown {
  readonly url: string
  readonly bytes: number
  users: number
}

/** The maximum size of unused images to keep in memory: hundreds of thumbnails or a few large photos. */
const mostUnusedBytes = 24 * 1024 * 1024

/**
 * Object URLs of the displayed images, with reference counts. Unused URLs are kept for a while, so that images appear
 * at once when the user scrolls back.
 */
export class ImageObjectUrlCache {
  static readonly provided = provideWhileSignedIn(get => new ImageObjectUrlCache(get(ObjectUrlCreator)))

  readonly #shown = new Map<string, Shown>()
  /** Keys of images that aren't displayed any more. The least recently used ones come first and are dropped first. */
  readonly #unused = new Set<string>()
  #unusedBytes = 0

  readonly #subscription: Subscription

  constructor(private readonly addresses: Pick<ObjectUrlCreator, 'make' | 'drop' | 'urlsLost'>) {
    this.#subscription = addresses.urlsLost.subscribe(() => this.clear())
  }

  dispose(): void {
    this.#subscription.unsubscribe()
    this.clear()
  }

  /** Whether the image already has a URL, so that it can be displayed without loading. */
  has(key: string): boolean {
    return this.#shown.has(key)
  }

  /** Returns the image's URL if there is one. Call `release` when it's no longer shown. */
  attach(key: string): string | undefined {
    const entry = this.#shown.get(key)
    if (!entry) return undefined
    entry.users++
    if (this.#unused.delete(key)) this.#unusedBytes -= entry.bytes
    return entry.url
  }

  /** Returns the URL of a loaded image, and creates it if necessary. Call `release` when it's no longer shown. */
  async add(key: string, picture: Blob): Promise<string> {
    const existing = this.attach(key)
    if (existing) return existing
    const url = await this.addresses.make(picture)
    const addedMeanwhile = this.attach(key)
    if (addedMeanwhile) this.addresses.drop(url)
    else this.#shown.set(key, { url, bytes: picture.size, users: 1 })
    return addedMeanwhile ?? url
  }

  release(key: string): void {
    const entry = this.#shown.get(key)
    // If the URL was dropped and created again, there are more calls than users.
    if (!entry || entry.users === 0) return
    entry.users--
    if (entry.users > 0) return
    this.#unused.add(key)
    this.#unusedBytes += entry.bytes
    for (const oldest of this.#unused) {
      if (this.#unusedBytes <= mostUnusedBytes) break
      this.#drop(oldest)
    }
  }

  /** Drops the URL of a broken image. */
  forget(key: string): void {
    this.#drop(key)
  }

  /** Revokes all URLs, even those in use: an image that has been rendered no longer needs its URL. */
  clear(): void {
    for (const key of [...this.#shown.keys()]) this.#drop(key)
  }

  #drop(key: string): void {
    const entry = this.#shown.get(key)
    if (!entry) return
    this.addresses.drop(entry.url)
    this.#shown.delete(key)
    if (this.#unused.delete(key)) this.#unusedBytes -= entry.bytes
  }
}
