import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { fetchWithIdleTimeout, type ServerConnectionMonitor } from '../cloud/idle_timeout_fetch'
import { DisposableResources } from '../kernel/disposables'
import { AppFailure } from '../kernel/failure'
import { provideWhileSignedIn } from '../kernel/scope'
import { ServiceWorkerRegistrar } from '../platform/service_worker_registrar'
import { toFullImageUrl } from '../utils/full_image_url'
import { waitMilliseconds } from '../utils/wait_milliseconds'
import { isExpiredUrlStatusCode, needsMediaToken } from './media_host'
import { MediaTokenUseCase } from './media_token_use_case'

/** How long videos wait for a new service worker, which first caches the app's files. */
const workerLimitMs = 3000

/**
 * Message in which the service worker asks for the token that it needs to load a video. `source` is the video's URL.
 * If the server has rejected the previous token, `refused` is that token.
 */
interface TokenRequest {
  readonly source: string
  readonly refused?: string
}

/**
 * Provides URLs that `<video>` can play. `<video>` can't send the media token, so the service worker adds the token to
 * the requests. This way, a long video starts before it's completely loaded, and users can seek. Without a service
 * worker, or while it is being installed, the whole video is downloaded first.
 */
export class PlayableVideoUrlProvider {
  static readonly provided = provideWhileSignedIn(
    get => new PlayableVideoUrlProvider(get(MediaTokenUseCase), get(ServiceWorkerRegistrar), get(ConnectivityUseCase)),
  )

  readonly #disposables = new DisposableResources()
  #worker: Promise<boolean> | undefined
  #workerLimit: Promise<false> | undefined

  constructor(
    private readonly token: MediaTokenUseCase,
    private readonly worker: ServiceWorkerRegistrar,
    private readonly connection?: ServerConnectionMonitor,
  ) {}

  dispose(): void {
    this.#disposables.dispose()
  }

  /** Returns a URL that is valid until the signal aborts. */
  async open(url: string, signal: AbortSignal): Promise<string> {
    const source = toFullImageUrl(url)
    if (!needsMediaToken(source)) return source
    if (await this.#hasWorker()) return `/video?${new URLSearchParams({ source })}`
    return this.#loadWhole(source, signal)
  }

  /** Sends a request to find out whether the URL has expired, since `<video>` doesn't report why it failed. */
  async isExpired(url: string): Promise<boolean> {
    const source = toFullImageUrl(url)
    if (!source.startsWith('http') || needsMediaToken(source)) return false
    try {
      return isExpiredUrlStatusCode((await this.#requestFirstByte(source)).status)
    } catch {
      return false
    }
  }

  /** Whether the file can be downloaded. If it can, but doesn't play, the browser doesn't support its format. */
  async isThere(url: string): Promise<boolean> {
    const source = toFullImageUrl(url)
    if (!source.startsWith('http')) return false
    try {
      return (
        await this.#requestFirstByte(source, needsMediaToken(source) ? await this.#tokenFor({ source }) : undefined)
      ).ok
    } catch {
      return false
    }
  }

  /** Whether the service worker can load videos. Only the first videos wait for it. */
  #hasWorker(): Promise<boolean> {
    this.#worker ??= this.#startWorker()
    this.#workerLimit ??= waitMilliseconds(workerLimitMs).then(() => false)
    return Promise.race([this.#worker, this.#workerLimit])
  }

  async #startWorker(): Promise<boolean> {
    const { serviceWorker } = navigator
    if (!serviceWorker) return false
    const respond = ({ data, ports: [port] }: MessageEvent<TokenRequest>) => {
      // If the worker asks for a token, its message contains a port for the response. Ignore all other messages.
      if (port) void this.#tokenFor(data).then(token => port.postMessage(token))
    }
    serviceWorker.addEventListener('message', respond)
    this.#disposables.add(() => serviceWorker.removeEventListener('message', respond))
    serviceWorker.startMessages()
    return this.worker.start()
  }

  async #tokenFor({ source, refused }: TokenRequest): Promise<string | undefined> {
    if (!needsMediaToken(source)) return undefined
    if (refused !== undefined && refused === this.token.current) await this.token.refresh({ force: true })
    else if (!this.token.current) await this.token.refresh()
    return this.token.current
  }

  async #loadWhole(source: string, signal: AbortSignal): Promise<string> {
    const read = async (response: Response) => (response.ok ? response.blob() : response.status)
    const load = (token: string | undefined) => this.#fetch(source, { authorization: `Bearer ${token}` }, read, signal)
    let video = await load(await this.#tokenFor({ source }))
    if (video === 401 || video === 403) {
      const refused = this.token.current
      video = await load(await this.#tokenFor(refused ? { source, refused } : { source }))
    }
    if (typeof video === 'number') {
      throw new AppFailure('refused', `A video was answered with ${video}`, { status: video })
    }
    const url = URL.createObjectURL(video)
    signal.addEventListener('abort', () => URL.revokeObjectURL(url))
    return url
  }

  /** Requests a single byte, to check the host's response without loading the file. */
  #requestFirstByte(source: string, token?: string): Promise<Response> {
    const headers = { range: 'bytes=0-0', ...(token && { authorization: `Bearer ${token}` }) }
    return this.#fetch(source, headers, async response => response)
  }

  #fetch<T>(
    source: string,
    headers: Record<string, string>,
    read: (response: Response) => Promise<T>,
    signal?: AbortSignal,
  ): Promise<T> {
    return fetchWithIdleTimeout(source, { headers }, read, {
      about: 'A video',
      isReadOnly: true,
      connection: this.connection,
      signal,
    })
  }
}
