import { Subject } from 'rxjs'
import { CloudProvider } from '../cloud/cloud_provider'
import { requestCloudFrontToken } from '../cloud/operations/media_token'
import { AppLogger } from '../diagnostics/app_logger'
import { inApp } from '../kernel/scope'
import { isSealed } from '../platform/sealed_text'
import { SecureStore, sessionKey } from '../platform/secure_store'
import { ClearCacheUseCase } from '../storage/clear_cache_use_case'
import { pause } from '../utils/pause'
import { unixMs } from '../utils/unix_time'

export const mediaTokenKey = 'media_access_token'
const expiryKey = 'media_token_safe_expiry'
const cooldownMs = 5000
const safetyMs = 600_000
const secondAttemptAfterMs = 2000
const retryAfterMs = 120_000

/**
 * The key to pictures and videos on the media host. However many of them are refused at once, one request renews it
 * for all; after a renewal it rests for five seconds.
 */
export class MediaTokenUseCase {
  static readonly provided = inApp(get => {
    const token = new MediaTokenUseCase(get(CloudProvider), get(SecureStore))
    get(ClearCacheUseCase).register('media token', () => token.clearToken())
    return token
  })

  /** Every new token. */
  readonly updates = new Subject<string>()
  #current: string | undefined
  #running: Promise<void> | undefined
  #lastEndedAt = Number.NEGATIVE_INFINITY
  /** Counts the users, so that an answer for the last one is not kept for the next. */
  #owner = 0

  constructor(
    private readonly cloud: CloudProvider,
    private readonly store: SecureStore,
  ) {}

  get current(): string | undefined {
    return this.#current
  }

  /** Takes up the token of the last time, so that pictures show before the cloud has answered. */
  async restore(): Promise<void> {
    this.#current ??= await this.store.read(mediaTokenKey)
  }

  /** Ends when there is a new token or there can't be one now. Without force a valid token is kept. */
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

  /** The time from which the token counts as expired, some minutes before it really is. */
  async readSafeExpiry(): Promise<number | undefined> {
    const expiry = Date.parse((await this.store.read(expiryKey)) ?? '')
    return Number.isNaN(expiry) ? undefined : expiry
  }

  async clearToken(): Promise<void> {
    this.#owner++
    this.#current = undefined
    // The next user needs a token of their own, at once.
    this.#running = undefined
    this.#lastEndedAt = Number.NEGATIVE_INFINITY
    await Promise.all([this.store.write(expiryKey, undefined), this.store.write(mediaTokenKey, undefined)])
  }

  async #fetchAndStore(): Promise<void> {
    const owner = this.#owner
    for (const attempt of [1, 2]) {
      if (attempt === 2) await pause(secondAttemptAfterMs)
      if (owner !== this.#owner) return
      try {
        const { accessToken, expiredUnixTime = 0 } = await this.cloud.send(requestCloudFrontToken())
        if (owner !== this.#owner) return
        if (!accessToken) throw new Error('Incomplete token response')
        this.#current = accessToken
        // Stored only beside a session that can be restored without unlocking. Guests have no stored session.
        const session = await this.store.read(sessionKey)
        if (owner !== this.#owner) return
        const isStored = session !== undefined && !isSealed(session)
        await Promise.all([
          this.store.write(mediaTokenKey, isStored ? accessToken : undefined),
          this.#writeExpiry(unixMs(expiredUnixTime) - safetyMs),
        ])
        this.updates.next(accessToken)
        return
      } catch (error) {
        if (owner !== this.#owner) return
        AppLogger.e(`[CloudFrontShortenURL] API failed (attempt ${attempt})`, error)
      }
    }
    // The old token stays in use until then.
    await this.#writeExpiry(Date.now() + retryAfterMs)
  }

  async #writeExpiry(time: number): Promise<void> {
    await this.store.write(expiryKey, new Date(time).toISOString())
  }
}
