import { Subject } from 'rxjs'
import { requestCloudFrontToken } from '../cloud/api_calls/media_token'
import { CloudProvider } from '../cloud/cloud_provider'
import { AppLogger } from '../diagnostics/app_logger'
import { provideWhileAppIsOpen } from '../kernel/scope'
import { refreshTokenStorageKey, SecureStore } from '../platform/secure_store'
import { isEncryptedText } from '../platform/text_encryption'
import { ClearCacheUseCase } from '../storage/clear_cache_use_case'
import { convertTimestampToMs } from '../utils/unix_time'
import { waitMilliseconds } from '../utils/wait_milliseconds'

export const mediaTokenStorageKey = 'media_access_token'
const expiryKey = 'media_token_safe_expiry'
const cooldownMs = 5000
const safetyMs = 600_000
const secondAttemptAfterMs = 2000
const retryAfterMs = 120_000

/**
 * Holds the token for photos and videos on the media host. If many requests are refused at once, the token is renewed
 * only once, and not again for five seconds.
 */
export class MediaTokenUseCase {
  static readonly provided = provideWhileAppIsOpen(get => {
    const token = new MediaTokenUseCase(get(CloudProvider), get(SecureStore))
    get(ClearCacheUseCase).register('media token', () => token.clearToken())
    return token
  })

  /** Emits each new token. */
  readonly updates = new Subject<string>()
  #current: string | undefined
  #running: Promise<void> | undefined
  #lastEndedAt = Number.NEGATIVE_INFINITY
  /** Increases at each sign-out, so that a late response for the previous user is dropped. */
  #owner = 0

  constructor(
    private readonly cloud: CloudProvider,
    private readonly secureStore: SecureStore,
  ) {}

  get current(): string | undefined {
    return this.#current
  }

  /** Restores the stored token, so that photos can be loaded before the first response of the server. */
  async restore(): Promise<void> {
    this.#current ??= await this.secureStore.read(mediaTokenStorageKey)
  }

  /** Renews the token. Never rejects. A valid token is only renewed with `force`. */
  async refresh({ force = false } = {}): Promise<void> {
    if (this.#running) return this.#running
    if (performance.now() - this.#lastEndedAt < cooldownMs) return
    if (!force && (await this.isTokenValid())) return
    const owner = this.#owner
    this.#running ??= this.#fetchAndStore().finally(() => {
      if (owner !== this.#owner) return
      this.#lastEndedAt = performance.now()
      this.#running = undefined
    })
    return this.#running
  }

  async isTokenValid(): Promise<boolean> {
    const expiry = await this.readSafeExpiry()
    return this.#current !== undefined && expiry !== undefined && Date.now() < expiry
  }

  /** Returns when to renew the token: some minutes before it expires, so that no request is refused. */
  async readSafeExpiry(): Promise<number | undefined> {
    const expiry = Date.parse((await this.secureStore.read(expiryKey)) ?? '')
    return Number.isNaN(expiry) ? undefined : expiry
  }

  async clearToken(): Promise<void> {
    this.#owner++
    this.#current = undefined
    // Reset the pause between renewals: the next user needs a token at once.
    this.#running = undefined
    this.#lastEndedAt = Number.NEGATIVE_INFINITY
    await Promise.all([
      this.secureStore.write(expiryKey, undefined),
      this.secureStore.write(mediaTokenStorageKey, undefined),
    ])
  }

  async #fetchAndStore(): Promise<void> {
    const owner = this.#owner
    for (const attempt of [1, 2]) {
      if (attempt === 2) await waitMilliseconds(secondAttemptAfterMs)
      if (owner !== this.#owner) return
      try {
        const { accessToken, expiredUnixTime = 0 } = await this.cloud.send(requestCloudFrontToken())
        if (owner !== this.#owner) return
        if (!accessToken) throw new Error('Incomplete token response')
        this.#current = accessToken
        // The token gives access to all photos. So only store it if the session is stored as well and can be restored
        // without the phone's screen lock.
        const session = await this.secureStore.read(refreshTokenStorageKey)
        if (owner !== this.#owner) return
        const isStored = session !== undefined && !isEncryptedText(session)
        await Promise.all([
          this.secureStore.write(mediaTokenStorageKey, isStored ? accessToken : undefined),
          this.#writeExpiry(convertTimestampToMs(expiredUnixTime) - safetyMs),
        ])
        this.updates.next(accessToken)
        return
      } catch (error) {
        if (owner !== this.#owner) return
        AppLogger.e(`[CloudFrontShortenURL] API failed (attempt ${attempt})`, error)
      }
    }
    // Renewal failed: keep using the old token until the next attempt.
    await this.#writeExpiry(Date.now() + retryAfterMs)
  }

  async #writeExpiry(time: number): Promise<void> {
    await this.secureStore.write(expiryKey, new Date(time).toISOString())
  }
}
