import { AppFailure } from '../kernel/failure'
import { isExpiredUrlStatusCode } from './media_host'
import { canceledImageRequestError } from './priority_task_queue'
import { compareRequestPriorities, type RequestPriority } from './request_priority'

/**
 * How long a download continues when nobody needs it anymore. The same image is often requested again at once, for
 * example with a newly signed URL, or when the user swipes back.
 */
const unusedLimitMs = 1000

/**
 * A download of one image that several callers wait for. Its priority is the highest one of its callers. Ends when all
 * of them have left.
 */
export class SharedDownload {
  readonly #callers = new Set<{ readonly priority: RequestPriority }>()
  readonly #urls = new Set<string>()
  readonly #abort = new AbortController()
  #result: Promise<Blob> | undefined
  #isReceiving = false
  #endTimer: ReturnType<typeof setTimeout> | undefined

  /** `load` is called when the first caller joins. */
  constructor(private readonly load: (download: SharedDownload) => Promise<Blob>) {}

  /** Aborts when nobody needs the download anymore. */
  get signal(): AbortSignal {
    return this.#abort.signal
  }

  /** The URL of the latest caller. */
  get url(): string {
    return [...this.#urls].at(-1) ?? ''
  }

  get priority(): RequestPriority {
    const priorities = [...this.#callers].map(({ priority }) => priority)
    return priorities.sort(compareRequestPriorities)[0] ?? { group: 'prefetch', order: 0 }
  }

  /** Resolves with the image. Rejects when `signal` aborts, although the download may continue for others. */
  join(url: string, priority: RequestPriority, signal: AbortSignal): Promise<Blob> {
    if (signal.aborted) return Promise.reject(canceledImageRequestError)
    const caller = { priority }
    this.#callers.add(caller)
    // Moves the URL to the end.
    this.#urls.delete(url)
    this.#urls.add(url)
    clearTimeout(this.#endTimer)
    this.#result ??= this.load(this)
    const result = this.#result
    return new Promise((resolve, reject) => {
      const leave = () => {
        reject(canceledImageRequestError)
        this.#callers.delete(caller)
        if (this.#callers.size === 0) this.#endSoon()
      }
      signal.addEventListener('abort', leave, { once: true })
      result.then(resolve, reject).finally(() => signal.removeEventListener('abort', leave))
    })
  }

  /** Requests the image. If its URL has expired, tries those of the other callers, too. */
  async attempt(request: (url: string) => Promise<Blob>): Promise<Blob> {
    this.#isReceiving = true
    try {
      for (;;) {
        const { url } = this
        try {
          return await request(url)
        } catch (error) {
          if (this.#urls.size === 1 || !isExpiredUrlStatusCode(AppFailure.from(error).status)) throw error
          this.#urls.delete(url)
        }
      }
    } finally {
      this.#isReceiving = false
    }
  }

  #endSoon(): void {
    if (!this.#isReceiving) this.#abort.abort()
    else this.#endTimer = setTimeout(() => this.#abort.abort(), unusedLimitMs)
  }
}
