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
  static readonly provided = inHome(get => new VideoSource(get(MediaTokenUseCase), get(Gatekeeper), get(AppWorker)))

  readonly #opened = new Disposables()
  #worker: Promise<boolean> | undefined

  constructor(
    private readonly token: MediaTokenUseCase,
    private readonly gatekeeper: Gatekeeper,
    private readonly worker: AppWorker,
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
      const { status } = await fetch(source, { headers: { range: 'bytes=0-0' } })
      return isExpiredStatus(status)
    } catch {
      return false
    }
  }

  /** Whether the host hands it out. When it doesn't play all the same, the browser doesn't know its kind. */
  async isThere(url: string): Promise<boolean> {
    const source = this.#fullAddress(url)
    if (!source.startsWith('http')) return false
    try {
      const token = this.#needsToken(source) ? await this.#tokenFor({ source }) : undefined
      const authorization = token && { authorization: `Bearer ${token}` }
      return (await fetch(source, { headers: { range: 'bytes=0-0', ...authorization } })).ok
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
    const answer = ({ data, ports }: MessageEvent<TokenQuestion>) => {
      void this.#tokenFor(data).then(token => ports[0]?.postMessage(token))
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
    let response = await this.#fetch(source, await this.#tokenFor({ source }), signal)
    if (response.status === 401 || response.status === 403) {
      const refused = this.token.current
      response = await this.#fetch(source, await this.#tokenFor(refused ? { source, refused } : { source }), signal)
    }
    if (!response.ok) {
      throw new AppFailure('refused', `A video was answered with ${response.status}`, { status: response.status })
    }
    const url = URL.createObjectURL(await response.blob())
    signal.addEventListener('abort', () => URL.revokeObjectURL(url))
    return url
  }

  #fetch(source: string, token: string | undefined, signal: AbortSignal): Promise<Response> {
    return fetch(source, { headers: { authorization: `Bearer ${token}` }, signal })
  }
}
