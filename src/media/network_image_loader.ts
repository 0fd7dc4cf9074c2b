import { Subject } from 'rxjs'
import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { fetchWithIdleTimeout, type ServerConnectionMonitor } from '../cloud/idle_timeout_fetch'
import { AppLogger } from '../diagnostics/app_logger'
import { describeUriForLog } from '../diagnostics/log_masker'
import { AppFailure } from '../kernel/failure'
import { provideWhileSignedIn } from '../kernel/scope'
import { markAsUrgent } from '../platform/urgent_downloads'
import { waitMilliseconds } from '../utils/wait_milliseconds'
import { cacheKey, isExpiredUrlStatusCode, needsMediaToken } from './media_host'
import { MediaTokenUseCase } from './media_token_use_case'
import { PictureCache } from './picture_cache'
import { canceledImageRequestError, PriorityTaskQueue } from './priority_task_queue'
import type { RequestPriority } from './request_priority'
import { SharedDownload } from './shared_download'

const mostAtOnce = 10
const mostRetries = 3

/**
 * Loads images from the cache or the server, up to ten at a time, by priority. An `<img>` element can't send the media
 * token, and can't report why an image failed to load. So this class loads the images, and `<img>` only displays them.
 */
export class NetworkImageLoader {
  static readonly provided = provideWhileSignedIn(
    get => new NetworkImageLoader(get(MediaTokenUseCase), get(PictureCache), get(ConnectivityUseCase)),
  )

  /** Emits when the user has refreshed a list. Images that have failed to load are then loaded again. */
  readonly refreshes = new Subject<void>()
  readonly #fetching = new PriorityTaskQueue(mostAtOnce)
  /** Separate queue for the cache, so that cached images don't wait for slow downloads. */
  readonly #reading = new PriorityTaskQueue(mostAtOnce)
  /** Waiting and running downloads, by cache key. */
  readonly #downloads = new Map<string, SharedDownload>()

  constructor(
    private readonly token: MediaTokenUseCase,
    private readonly cache: PictureCache,
    private readonly connection?: ServerConnectionMonitor,
  ) {}

  /**
   * Loads an image. If it's already being downloaded, waits for that download, even if its URL is signed differently. A
   * download ends soon after the last caller has aborted.
   */
  async load(url: string, priority: RequestPriority, signal: AbortSignal): Promise<Blob> {
    const running = this.#downloads.get(cacheKey(url))
    if (running) return running.join(url, priority, signal)
    const cached = await this.#reading.run(
      () => priority,
      signal,
      () => this.cache.read(cacheKey(url)),
    )
    if (cached) return cached
    if (signal.aborted) throw canceledImageRequestError
    return (this.#downloads.get(cacheKey(url)) ?? this.#addDownload(url)).join(url, priority, signal)
  }

  /** Downloads a photo or video for the user to save or share, without caching it. */
  async download(url: string, signal: AbortSignal): Promise<Blob> {
    const running = this.#downloads.get(cacheKey(url))
    if (running) return running.join(url, { group: 'mediaDetails', order: 0 }, signal)
    const cached = await this.cache.read(cacheKey(url))
    return cached ?? this.#retry(url, signal, () => this.#fetch(url, signal))
  }

  /** Removes a broken image from the cache, so that it is loaded again. */
  forget(url: string): Promise<void> {
    this.#downloads.delete(cacheKey(url))
    return this.cache.delete(cacheKey(url))
  }

  #addDownload(url: string): SharedDownload {
    const key = cacheKey(url)
    const download = new SharedDownload(async ({ signal }) => {
      const onEnd = () => {
        if (this.#downloads.get(key) === download) this.#downloads.delete(key)
      }
      signal.addEventListener('abort', onEnd)
      try {
        const picture = await this.#retry(url, signal, () =>
          // While a failed download waits for its next attempt, other downloads can run.
          this.#fetching.run(
            () => download.priority,
            signal,
            () => {
              const attempt = download.attempt(each => this.#fetch(each, signal))
              return download.priority.group === 'prefetch' ? attempt : markAsUrgent(attempt)
            },
          ),
        )
        // Until the image is cached, others get it from this download.
        void this.cache.write(key, picture).finally(onEnd)
        return picture
      } catch (error) {
        onEnd()
        throw error
      }
    })
    this.#downloads.set(key, download)
    return download
  }

  async #retry(url: string, signal: AbortSignal, load: () => Promise<Blob>): Promise<Blob> {
    for (let retry = 0; ; retry++) {
      if (signal.aborted) throw canceledImageRequestError
      try {
        return await load()
      } catch (error) {
        if (signal.aborted) throw canceledImageRequestError
        const failure = AppFailure.from(error)
        if (failure.kind === 'cancelled') throw failure
        AppLogger.e(`[image_not_loading_issue] _load failed url=${describeUriForLog(url)} retry=${retry}`, failure)
        if (retry === mostRetries || !isRetriedByImageLoader(failure)) throw failure
        await waitMilliseconds(1000 * 2 ** retry + Math.random() * 1000, signal)
      }
    }
  }

  async #fetch(url: string, signal: AbortSignal): Promise<Blob> {
    const needsToken = needsMediaToken(url)
    if (needsToken && !this.token.current) await this.token.refresh()
    const sentToken = this.token.current
    try {
      return await this.#request(url, needsToken ? sentToken : undefined, signal)
    } catch (error) {
      const { status } = AppFailure.from(error)
      if (!needsToken || (status !== 401 && status !== 403)) throw error
      // If several images are refused at once, the token is renewed only once.
      if (sentToken === this.token.current) await this.token.refresh({ force: true })
      if (sentToken === this.token.current) throw error
      return this.#request(url, this.token.current, signal)
    }
  }

  #request(url: string, token: string | undefined, signal: AbortSignal): Promise<Blob> {
    const headers: HeadersInit = token ? { authorization: `Bearer ${token}` } : {}
    // The browser's own cache would keep the image after a sign-out.
    return fetchWithIdleTimeout(url, { headers, cache: 'no-store' }, readPicture, {
      about: 'A picture',
      isReadOnly: true,
      connection: this.connection,
      signal,
    })
  }
}

async function readPicture(response: Response): Promise<Blob> {
  if (response.status !== 200) {
    throw new AppFailure('refused', `A picture was answered with ${response.status}`, { status: response.status })
  }
  const picture = await response.blob()
  if (picture.size === 0) throw new AppFailure('unreadable', 'A picture is an empty file')
  if (await isLoginPage(picture)) throw new AppFailure('unreachable', 'Something else came in place of a picture')
  return picture
}

/** Whether the response is the login page of a guest network (captive portal) instead of an image. */
async function isLoginPage(picture: Blob): Promise<boolean> {
  if (picture.type.startsWith('image/')) return false
  const start = await picture.slice(0, 64).text()
  return /^\s*[<{]/.test(start)
}

/**
 * Whether the loader has repeated the request several times before it reported this failure. It does so if the server is
 * in trouble.
 */
export function isRetriedByImageLoader({ kind, status }: AppFailure): boolean {
  return kind === 'timedOut' || (kind === 'refused' && status !== 404 && !isExpiredUrlStatusCode(status))
}
