import { reportFault } from '../kernel/faults'
import { PictureLedger } from './picture_ledger'

const cacheName = 'pictures'

/** Pictures that the phone keeps. A browser that refuses this costs downloads, nothing else. */
export class PictureCache {
  readonly #ledger = new PictureLedger(keys => this.#delete(keys))
  #cache: Promise<Cache> | undefined

  async read(key: string): Promise<Blob | undefined> {
    try {
      const cache = await this.#open()
      const blob = await (await cache.match(key))?.blob()
      if (!blob?.size) return undefined
      this.#ledger.note(key)
      return blob
    } catch (error) {
      reportFault('picture cache: read', error)
      return undefined
    }
  }

  async write(key: string, picture: Blob): Promise<void> {
    try {
      const cache = await this.#open()
      await cache.put(key, new Response(picture))
      this.#ledger.note(key)
    } catch (error) {
      reportFault('picture cache: write', error)
    }
  }

  async clear(): Promise<void> {
    this.#cache = undefined
    await Promise.all([globalThis.caches?.delete(cacheName), this.#ledger.clear()])
  }

  async #delete(keys: readonly string[]): Promise<void> {
    const cache = await this.#open()
    await Promise.all(keys.map(key => cache.delete(key)))
  }

  #open(): Promise<Cache> {
    this.#cache ??= caches.open(cacheName)
    return this.#cache
  }
}
