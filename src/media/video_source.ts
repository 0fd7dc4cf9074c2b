import { ConnectivityUseCase } from '../cloud/connectivity_use_case'
import { fetchPatiently, type Line } from '../cloud/patient_fetch'
import { Gatekeeper } from '../diagnostics/gatekeeper'
import { Disposables } from '../kernel/disposables'
import { AppFailure } from '../kernel/failure'
import { inHome } from '../kernel/scope'
import { AppWorker } from '../platform/app_worker'
import { toFullImageUrl } from '../utils/full_image_url'
import { isExpiredStatus, isMediaHost } from './media_address'
import { MediaTokenUseCase } from './media_token_use_case'

/** What the worker asks: the token for an address, or another one when the host has refused the last. */
interface TokenQuestion {
  readonly source: string
  readonly refused?: string
}

/**
 * Gives `<video>` addresses that it can play. It can't send the media token, so a worker does that for it: that way a
 * long video starts before all of it is there, and can be wound. Where there are no workers it is loaded whole.
 */
export class VideoSource {
  static readonly provided = inHome(
    get => new VideoSource(get(MediaTokenUseCase), get(Gatekeeper), get(AppWorker), get(ConnectivityUseCase)),
  )

  readonly #opened = new Disposables()
  #worker: Promise<boolean> | undefined

  constructor(
    private readonly token: MediaTokenUseCase,
    private readonly gatekeeper: Gatekeeper,
    private readonly worker: AppWorker,
    private readonly line?: Line,
  ) {}

  dispose(): void {
    this.#opened.dispose()
  }

  /** The address lasts until the signal aborts. */
  async open(url: string, signal: AbortSignal): Promise<string> {
    const source = this.#fullAddress(url)
    if (!this.#needsToken(source)) return source
    this.#worker ??= this.#startWorker()
    if (await this.#worker) return `/video?${new URLSearchParams({ source })}`
    return this.#loadWhole(source, signal)
  }

  /** Whether the host no longer lets this address in; `<video>` itself doesn't tell why it stopped. */
  async isExpired(url: string): Promise<boolean> {
    const source = this.#fullAddress(url)
    if (!source.startsWith('http') || this.#needsToken(source)) return false
    try {
      return isExpiredStatus((await this.#touch(source)).status)
    } catch {
      return false
    }
  }

  /** Whether the host hands it out. When it doesn't play all the same, the browser doesn't know its kind. */
  async isThere(url: string): Promise<boolean> {
    const source = this.#fullAddress(url)
    if (!source.startsWith('http')) return false
    try {
      return (await this.#touch(source, this.#needsToken(source) ? await this.#tokenFor({ source }) : undefined)).ok
    } catch {
      return false
    }
  }

  #fullAddress(url: string): string {
    return toFullImageUrl(this.gatekeeper.isOn('cloudFrontShortenURL'), url)
  }

  #needsToken(source: string): boolean {
    return this.gatekeeper.isOn('cloudFrontShortenURL') && isMediaHost(source)
  }

  async #startWorker(): Promise<boolean> {
    const { serviceWorker } = navigator
    if (!serviceWorker) return false
    const answer = ({ data, ports: [port] }: MessageEvent<TokenQuestion>) => {
      // The worker also tells of things to which it wants no answer.
      if (port) void this.#tokenFor(data).then(token => port.postMessage(token))
    }
    serviceWorker.addEventListener('message', answer)
    this.#opened.add(() => serviceWorker.removeEventListener('message', answer))
    serviceWorker.startMessages()
    return this.worker.start()
  }

  async #tokenFor({ source, refused }: TokenQuestion): Promise<string | undefined> {
    if (!isMediaHost(source)) return undefined
    if (refused !== undefined && refused === this.token.current) await this.token.refresh({ force: true })
    else if (!this.token.current) await this.token.refresh()
    return this.token.current
  }

  async #loadWhole(source: string, signal: AbortSignal): Promise<string> {
    const read = async (answer: Response) => (answer.ok ? answer.blob() : answer.status)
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

  /** How the host answers for it, without loading it. */
  #touch(source: string, token?: string): Promise<Response> {
    const headers = { range: 'bytes=0-0', ...(token && { authorization: `Bearer ${token}` }) }
    return this.#fetch(source, headers, async answer => answer)
  }

  #fetch<T>(
    source: string,
    headers: Record<string, string>,
    read: (answer: Response) => Promise<T>,
    signal?: AbortSignal,
  ): Promise<T> {
    return fetchPatiently(source, { headers }, read, { about: 'A video', isQuestion: true, line: this.line, signal })
  }
}
