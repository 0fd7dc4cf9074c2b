import { reportError } from '../kernel/error_reporting'
import { waitForFastConnection } from '../platform/connection_speed'
import { waitForResultOrTimeout } from '../utils/wait_for_result_or_timeout'
import type { ImageCacheEvictionMessage, ImageCacheEvictionResponse } from './image_cache_eviction.worker'

/** Delay before the database is opened. Its engine is a large download and isn't needed when the app starts. */
const openAfterMs = 60_000
const writeAfterMs = 10_000
/**
 * Maximum time for clearing the database at sign-out. If another window uses the database, it's cleared later, when
 * that window has closed it.
 */
const clearWithinMs = 3000
const databaseFolder = '.picture-ledger'

/** Returns the browser's private file system, which contains the database. Undefined in private windows of Safari. */
const openPrivateFileSystem = async (): Promise<FileSystemDirectoryHandle | undefined> =>
  navigator.storage?.getDirectory().catch(() => undefined)

/** Records when each cached image was last used, and reports which ones to delete. Never delays loading an image. */
export class ImageCacheEvictionPolicy {
  readonly #unsavedUses = new Map<string, number>()
  #timer: ReturnType<typeof setTimeout> | undefined
  #worker: Worker | undefined
  #onCleared = () => {}

  constructor(private readonly onEvicted: (keys: readonly string[]) => Promise<void>) {}

  recordUse(key: string): void {
    this.#unsavedUses.set(key, Date.now())
    this.#timer ??= setTimeout(() => void this.#write(), this.#worker ? writeAfterMs : openAfterMs)
  }

  /**
   * Deletes the records of when each image was last used. They contain the URLs of images that the user has seen, so
   * they have to be deleted together with the user's other data.
   */
  async clear(): Promise<void> {
    this.#unsavedUses.clear()
    if (this.#worker) {
      const cleared = new Promise<void>(resolve => {
        this.#onCleared = resolve
      })
      this.#post({ kind: 'clear' })
      return waitForResultOrTimeout(cleared, clearWithinMs)
    }
    const root = await openPrivateFileSystem()
    // Ignore the error if the folder doesn't exist: it's only created when the database is first opened.
    await root?.removeEntry(databaseFolder, { recursive: true }).catch(() => {})
  }

  async #write(): Promise<void> {
    if (!this.#worker) await waitForFastConnection()
    const canStore = this.#worker || (await openPrivateFileSystem())
    this.#timer = undefined
    if (canStore && this.#unsavedUses.size > 0) this.#post({ kind: 'used', pictures: [...this.#unsavedUses] })
    this.#unsavedUses.clear()
  }

  #post(message: ImageCacheEvictionMessage): void {
    this.#worker ??= this.#start()
    this.#worker.postMessage(message)
  }

  #start(): Worker {
    const worker = new Worker(new URL('./image_cache_eviction.worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<ImageCacheEvictionResponse>) => {
      if (data.isCleared || data.error) this.#onCleared()
      if (data.error) reportError('picture ledger', data.error)
      if (data.evicted?.length) this.onEvicted(data.evicted).catch(error => reportError('picture ledger', error))
    })
    worker.addEventListener('error', event => reportError('picture ledger', event.message))
    return worker
  }
}
