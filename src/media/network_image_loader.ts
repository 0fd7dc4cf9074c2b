import { AppLogger } from '../diagnostics/app_logger'
import { Gatekeeper } from '../diagnostics/gatekeeper'
import { describeUriForLog } from '../diagnostics/log_masker'
import { AppFailure } from '../kernel/failure'
import { inApp } from '../kernel/scope'
import { cacheKey, isMediaHost } from './media_address'
import { MediaTokenUseCase } from './media_token_use_case'
import { PictureCache } from './picture_cache'
import { notWanted, PriorityLane } from './priority_lane'
import type { RequestPriority } from './request_priority'

const mostAtOnce = 10
const mostRetries = 3
const answerLimitMs = 240_000

/**
 * Fetches every picture of the app: ten at a time, the most wanted first, from the phone's own copies where there are
 * any. `<img>` can't send the media token nor tell why it failed, so it only gets what came through here.
 */
export class NetworkImageLoader {
  static readonly provided = inApp(
    get => new NetworkImageLoader(get(MediaTokenUseCase), get(Gatekeeper), get(PictureCache)),
  )

  readonly #fetching = new PriorityLane(mostAtOnce)
  /** What the phone has must not wait for a line that is dead. */
  readonly #reading = new PriorityLane(mostAtOnce)

  constructor(
    private readonly token: MediaTokenUseCase,
    private readonly gatekeeper: Gatekeeper,
    private readonly cache: PictureCache,
  ) {}

  /** Aborting takes a request back, unless its picture is on the way: that is kept for the next time. */
  async load(url: string, priority: RequestPriority, signal: AbortSignal): Promise<Blob> {
    const kept = await this.#reading.run(priority, signal, () => this.cache.read(cacheKey(url)))
    if (kept) return kept
    if (signal.aborted) throw notWanted
    return this.#fetching.run(priority, signal, () => {
      const { owner } = this.cache
      return this.#retry(url, signal, () => this.#fetchToKeep(url, owner))
    })
  }

  /** A whole photo or video for the user to take along. However long it takes, they may give up. */
  async download(url: string, signal: AbortSignal): Promise<Blob> {
    return (await this.cache.read(cacheKey(url))) ?? this.#retry(url, signal, () => this.#fetch(url, signal))
  }

  /** What was kept can't be drawn: the next who wants it gets it anew. */
  forget(url: string): Promise<void> {
    return this.cache.delete(cacheKey(url))
  }

  async #fetchToKeep(url: string, owner: object): Promise<Blob> {
    const picture = await this.#fetch(url, AbortSignal.timeout(answerLimitMs))
    void this.cache.write(cacheKey(url), picture, owner)
    return picture
  }

  async #retry(url: string, signal: AbortSignal, load: () => Promise<Blob>): Promise<Blob> {
    for (let retry = 0; ; retry++) {
      if (signal.aborted) throw notWanted
      try {
        return await load()
      } catch (error) {
        const failure = AppFailure.from(error)
        AppLogger.e(`[image_not_loading_issue] _load failed url=${describeUriForLog(url)} retry=${retry}`, failure)
        if (retry === mostRetries || signal.aborted || !isWorthRetry(failure)) throw failure
        await new Promise(resolve => setTimeout(resolve, 1000 * 2 ** retry + Math.random() * 1000))
      }
    }
  }

  async #fetch(url: string, signal: AbortSignal): Promise<Blob> {
    const needsToken = this.gatekeeper.isOn('cloudFrontShortenURL') && isMediaHost(url)
    if (needsToken && !this.token.current) await this.token.refresh()
    const used = this.token.current
    const response = await this.#request(url, needsToken ? used : undefined, signal)
    const isRefused = response.status === 401 || response.status === 403
    if (!isRefused || !needsToken) return readPicture(response)
    // All pictures that were refused with this token wait for the same new one.
    if (used === this.token.current) await this.token.refresh({ force: true })
    return readPicture(await this.#request(url, this.token.current, signal))
  }

  async #request(url: string, token: string | undefined, signal: AbortSignal): Promise<Response> {
    const headers = token ? { authorization: `Bearer ${token}` } : undefined
    try {
      return await fetch(url, { signal, ...(headers ? { headers } : {}) })
    } catch (cause) {
      const isLate = cause instanceof DOMException && cause.name === 'TimeoutError'
      throw new AppFailure(isLate ? 'timedOut' : 'unreachable', 'A picture did not arrive', { cause })
    }
  }
}

async function readPicture(response: Response): Promise<Blob> {
  if (response.status !== 200) {
    throw new AppFailure('refused', `A picture was answered with ${response.status}`, { status: response.status })
  }
  const picture = await response.blob()
  if (picture.size === 0) throw new AppFailure('unreadable', 'A picture is an empty file')
  if (await isPage(picture)) throw new AppFailure('unreachable', 'Something else came in place of a picture')
  return picture
}

/** Guest networks answer everything with their own login page. Only what doesn't call itself a picture is looked into. */
async function isPage(picture: Blob): Promise<boolean> {
  if (picture.type.startsWith('image/')) return false
  const start = await picture.slice(0, 64).text()
  return /^\s*[<{]/.test(start)
}

/** No connection stays away for longer than a retry waits, and who is not let in won't be let in next time. */
function isWorthRetry({ kind, status }: AppFailure): boolean {
  return kind !== 'unreachable' && kind !== 'cancelled' && status !== 401 && status !== 403 && status !== 404
}
