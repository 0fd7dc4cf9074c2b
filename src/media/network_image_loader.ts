import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { fetchPatiently, type Line } from '../cloud/patient_fetch'
import { AppLogger } from '../diagnostics/app_logger'
import { Gatekeeper } from '../diagnostics/gatekeeper'
import { describeUriForLog } from '../diagnostics/log_masker'
import { AppFailure } from '../kernel/failure'
import { inApp } from '../kernel/scope'
import { pause } from '../utils/pause'
import { cacheKey, isMediaHost } from './media_address'
import { MediaTokenUseCase } from './media_token_use_case'
import { PictureCache } from './picture_cache'
import { notWanted, PriorityLane } from './priority_lane'
import type { RequestPriority } from './request_priority'

const mostAtOnce = 10
const mostRetries = 3

/**
 * Fetches every picture of the app: ten at a time, the most wanted first, from the phone's own copies where there are
 * any. `<img>` can't send the media token nor tell why it failed, so it only gets what came through here.
 */
export class NetworkImageLoader {
  static readonly provided = inApp(
    get => new NetworkImageLoader(get(MediaTokenUseCase), get(Gatekeeper), get(PictureCache), get(ConnectivityUseCase)),
  )

  readonly #fetching = new PriorityLane(mostAtOnce)
  /** What the phone has must not wait for a line that is dead. */
  readonly #reading = new PriorityLane(mostAtOnce)

  constructor(
    private readonly token: MediaTokenUseCase,
    private readonly gatekeeper: Gatekeeper,
    private readonly cache: PictureCache,
    private readonly line?: Line,
  ) {}

  /** Aborting takes a request back, unless its picture is on the way: that is kept for the next time. */
  async load(url: string, priority: RequestPriority, signal: AbortSignal): Promise<Blob> {
    const kept = await this.#reading.run(priority, signal, () => this.cache.read(cacheKey(url)))
    if (kept) return kept
    if (signal.aborted) throw notWanted
    const { owner } = this.cache
    // Who waits for another try holds no place that others need.
    return this.#retry(url, signal, () => this.#fetching.run(priority, signal, () => this.#fetchToKeep(url, owner)))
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
    const picture = await this.#fetch(url)
    void this.cache.write(cacheKey(url), picture, owner)
    return picture
  }

  async #retry(url: string, signal: AbortSignal, load: () => Promise<Blob>): Promise<Blob> {
    for (let retry = 0; ; retry++) {
      if (signal.aborted) throw notWanted
      try {
        return await load()
      } catch (error) {
        if (signal.aborted) throw notWanted
        const failure = AppFailure.from(error)
        if (failure.kind === 'cancelled') throw failure
        AppLogger.e(`[image_not_loading_issue] _load failed url=${describeUriForLog(url)} retry=${retry}`, failure)
        if (retry === mostRetries || !isWorthRetry(failure)) throw failure
        await pause(1000 * 2 ** retry + Math.random() * 1000)
      }
    }
  }

  async #fetch(url: string, signal?: AbortSignal): Promise<Blob> {
    const needsToken = this.gatekeeper.isOn('cloudFrontShortenURL') && isMediaHost(url)
    if (needsToken && !this.token.current) await this.token.refresh()
    const used = this.token.current
    try {
      return await this.#request(url, needsToken ? used : undefined, signal)
    } catch (error) {
      const { status } = AppFailure.from(error)
      if (!needsToken || (status !== 401 && status !== 403)) throw error
      // All pictures that were refused with this token wait for the same new one.
      if (used === this.token.current) await this.token.refresh({ force: true })
      return this.#request(url, this.token.current, signal)
    }
  }

  #request(url: string, token: string | undefined, signal: AbortSignal | undefined): Promise<Blob> {
    const headers = token ? { headers: { authorization: `Bearer ${token}` } } : {}
    return fetchPatiently(url, headers, readPicture, { about: 'A picture', isQuestion: true, line: this.line, signal })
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
