import { requestCloudFrontToken } from '../cloud/api_calls/media_token'
import { CloudProvider } from '../cloud/cloud_provider'
import { AppLogger } from '../diagnostics/app_logger'
import { AppFailure } from '../kernel/failure'
import { provideWhileSignedIn } from '../kernel/scope'
import { refreshTokenStorageKey, type SecureStore } from '../platform/secure_store'
import { isEncryptedText } from '../platform/text_encryption'
import { Folder } from '../storage/folder'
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
  static readonly provided = provideWhileSignedIn(
    get => new MediaTokenUseCase(get(CloudProvider), get(Folder).secureStore),
  )

  #current: string | undefined
  #running: Promise<void> | undefined
  #lastEndedAt = Number.NEGATIVE_INFINITY
  /** The token is stored, so that photos can be loaded before the first response of the server. */
  readonly #restored: Promise<void>

  constructor(
    private readonly cloud: Pick<CloudProvider, 'send'>,
    private readonly secureStore: Pick<SecureStore, 'read' | 'write'>,
  ) {
    this.#restored = this.#restore()
  }

  /** Undefined until the stored token was read, or the first one was loaded. */
  get current(): string | undefined {
    return this.#current
  }

  /** Renews the token. Never rejects. A valid token is only renewed with `force`. */
  async refresh({ force = false } = {}): Promise<void> {
    if (!this.#current) {
      await this.#restored
      // Use the stored token at once, whatever its age. If the server refuses it, callers use `force`.
      if (this.#current && !force) return
    }
    if (this.#running) return this.#running
    if (performance.now() - this.#lastEndedAt < cooldownMs) return
    if (!force && (await this.isTokenValid())) return
    this.#running ??= this.#fetchAndStore().finally(() => {
      this.#lastEndedAt = performance.now()
      this.#running = undefined
    })
    return this.#running
  }

  async isTokenValid(): Promise<boolean> {
    await this.#restored
    const expiry = await this.readSafeExpiry()
    return this.#current !== undefined && expiry !== undefined && Date.now() < expiry
  }

  /** Returns when to renew the token: some minutes before it expires, so that no request is refused. */
  async readSafeExpiry(): Promise<number | undefined> {
    const expiry = Date.parse((await this.secureStore.read(expiryKey)) ?? '')
    return Number.isNaN(expiry) ? undefined : expiry
  }

  async #restore(): Promise<void> {
    const stored = await this.secureStore.read(mediaTokenStorageKey)
    this.#current ??= stored
  }

  async #fetchAndStore(): Promise<void> {
    for (const attempt of [1, 2]) {
      if (attempt === 2) await waitMilliseconds(secondAttemptAfterMs)
      try {
        const { accessToken, expiredUnixTime = 0 } = await this.cloud.send(requestCloudFrontToken())
        if (!accessToken) throw new Error('Incomplete token response')
        this.#current = accessToken
        // The token gives access to all photos. So only store it if the session is stored as well and can be restored
        // without the phone's screen lock.
        const session = await this.secureStore.read(refreshTokenStorageKey)
        const isStored = session !== undefined && !isEncryptedText(session)
        await Promise.all([
          this.secureStore.write(mediaTokenStorageKey, isStored ? accessToken : undefined),
          this.#writeExpiry(convertTimestampToMs(expiredUnixTime) - safetyMs),
        ])
        return
      } catch (error) {
        // The user has signed out.
        if (AppFailure.from(error).kind === 'cancelled') return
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
