import { skip } from 'rxjs'
import { Gatekeeper } from '../diagnostics/feature_flags/gatekeeper'
import { DisposableResources } from '../kernel/disposables'
import { provideWhileSignedIn } from '../kernel/scope'
import { AppLifeCycle } from '../platform/life_cycle'
import { MediaTokenUseCase } from './media_token_use_case'

/** Maximum delay of `setTimeout`. With a longer delay, it would fire at once. */
const longestWaitMs = 2 ** 31 - 1
const retryAfterMs = 120_000

/** Renews the media token shortly before it expires, while the app is in the foreground. */
export class MediaTokenExpiryScheduler {
  static readonly provided = provideWhileSignedIn(
    get => new MediaTokenExpiryScheduler(get(MediaTokenUseCase), get(Gatekeeper), get(AppLifeCycle)),
  )

  readonly #disposables = new DisposableResources()
  #timer: ReturnType<typeof setTimeout> | undefined
  #isAwake = false

  constructor(
    private readonly token: MediaTokenUseCase,
    private readonly gatekeeper: Gatekeeper,
    lifeCycle: AppLifeCycle,
  ) {
    const update = () => {
      this.#cancel()
      this.#isAwake = lifeCycle.state.value === 'resumed'
      if (this.#isAwake) void this.#schedule()
    }
    this.#disposables.add(lifeCycle.state.subscribe(update))
    // One of the feature flags decides whether to renew the token ahead of time.
    this.#disposables.add(gatekeeper.flags.pipe(skip(1)).subscribe(update))
    this.#disposables.add(() => {
      this.#isAwake = false
      this.#cancel()
    })
  }

  dispose(): void {
    this.#disposables.dispose()
  }

  async #schedule(): Promise<void> {
    if (!(await this.token.isTokenValid())) await this.token.refresh()
    // Only renew the token ahead of time if the server sends short URLs. These aren't signed, so they need the token.
    if (!this.#isAwake || !this.gatekeeper.isOn('cloudFrontShortenURL')) return
    const expiry = (await this.token.readSafeExpiry()) ?? 0
    // If the token seems to have expired already, as with a wrong phone clock, wait before renewing it again.
    const waitMs = expiry > Date.now() ? Math.min(expiry - Date.now(), longestWaitMs) : retryAfterMs
    this.#cancel()
    this.#timer = setTimeout(() => void this.#schedule(), waitMs)
  }

  #cancel(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}
