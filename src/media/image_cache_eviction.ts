import { reportError, reportWarning } from '../kernel/error_reporting'
import { waitForFastConnection } from '../platform/connection_speed'
import { openPrivateFiles } from '../platform/private_files'
import { WorkerSilenceDetector } from '../platform/worker_silence_detector'
import type { ImageCacheEvictionMessage, ImageCacheEvictionResponse } from './image_cache_eviction.worker'

/** Delay before the database is opened. Its engine is a large download and isn't needed when the app starts. */
const openAfterMs = 60_000
const writeAfterMs = 10_000
/**
 * Delays before the oldest images are deleted while the database isn't open. The first one is short, since many visits
 * are.
 */
const firstEvictionAfterMs = 5000
const nextEvictionAfterMs = 60_000
/** If the worker doesn't respond for this long, it's started again with the next records. */
const responseTimeoutMs = 30_000

/** Deletes images from the cache. */
interface ImageCacheEvictor {
  readonly delete: (keys: readonly string[]) => Promise<void>
  /** Deletes the images that were cached first, if there are too many. */
  readonly deleteOldest: () => Promise<void>
}

/**
 * Records when each cached image was last used, and deletes those that haven't been used for long. Never delays loading
 * an image. While the database with the records isn't open, deletes the images that were cached first. On slow
 * connections and in some old browsers, it never opens.
 */
export class ImageCacheEvictionPolicy {
  readonly #unsavedUses = new Map<string, number>()
  #timer: ReturnType<typeof setTimeout> | undefined
  readonly #silence = new WorkerSilenceDetector(responseTimeoutMs, () => this.#closeWorker())
  #evictionTimer: ReturnType<typeof setTimeout> | undefined
  #evictionDelayMs = firstEvictionAfterMs
  #worker: Worker | undefined
  /** Whether the worker has responded once. Before, it may wait until another window is closed. */
  #isDatabaseOpen = false
  #hasDatabase = true
  #isDisposed = false

  constructor(
    private readonly folder: string,
    private readonly cache: ImageCacheEvictor,
  ) {}

  dispose(): void {
    this.#isDisposed = true
    clearTimeout(this.#timer)
    clearTimeout(this.#evictionTimer)
    this.#closeWorker()
  }

  recordUse(key: string): void {
    if (this.#isDisposed) return
    this.#unsavedUses.set(key, Date.now())
    const isOpen = this.#isDatabaseOpen && this.#hasDatabase
    this.#timer ??= setTimeout(() => void this.#write(), isOpen ? writeAfterMs : openAfterMs)
    if (!isOpen) this.#evictionTimer ??= setTimeout(() => this.#deleteOldest(), this.#evictionDelayMs)
  }

  async #write(): Promise<void> {
    if (!this.#worker) await waitForFastConnection()
    if (!this.#worker && !(await openPrivateFiles())) this.#hasDatabase = false
    this.#timer = undefined
    if (this.#isDisposed) return
    if (this.#hasDatabase && this.#unsavedUses.size > 0)
      this.#post({ folder: this.folder, used: [...this.#unsavedUses] })
    this.#unsavedUses.clear()
  }

  #deleteOldest(): void {
    this.#evictionTimer = undefined
    this.#evictionDelayMs = nextEvictionAfterMs
    this.cache.deleteOldest().catch(error => reportError('picture ledger', error))
  }

  #post(message: ImageCacheEvictionMessage): void {
    this.#worker ??= this.#start()
    if (this.#isDatabaseOpen) this.#silence.onRequest()
    this.#worker.postMessage(message)
  }

  #closeWorker(): void {
    this.#silence.stop()
    this.#worker?.terminate()
    this.#worker = undefined
    this.#isDatabaseOpen = false
  }

  #start(): Worker {
    const worker = new Worker(new URL('./image_cache_eviction.worker.ts', import.meta.url), { type: 'module' })
    worker.addEventListener('message', ({ data }: MessageEvent<ImageCacheEvictionResponse>) => {
      this.#isDatabaseOpen = true
      this.#silence.onResponse()
      if (data.evicted?.length) this.cache.delete(data.evicted).catch(error => reportError('picture ledger', error))
      if (!data.error) return
      reportWarning(`The use of cached pictures can't be recorded: ${data.error}`)
      this.#hasDatabase = false
    })
    worker.addEventListener('error', event => reportError('picture ledger', event.message))
    return worker
  }
}
