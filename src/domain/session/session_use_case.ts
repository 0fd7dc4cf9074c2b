import { CloudProvider } from '../../cloud/cloud_provider'
import { getProfile, login, refreshToken } from '../../cloud/operations/session'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { inApp } from '../../kernel/scope'
import type { TokenModel } from '../../models/account'
import { AuthError } from './auth_error'
import { TokenStorageUseCase } from './token_storage_use_case'

const refreshAheadMs = 600_000

/**
 * Keeps the user signed in: renews the access token with the refresh token or, failing that, by signing in again with
 * the remembered password. One renewal serves everyone who needs it.
 */
export class SessionUseCase {
  static readonly provided = inApp(get => new SessionUseCase(get(CloudProvider), get(TokenStorageUseCase)))

  /** When the last renewal has ended, by `performance.now`. */
  renewedAt = Number.NEGATIVE_INFINITY
  #renewal: Promise<void> | undefined

  constructor(
    private readonly cloud: CloudProvider,
    private readonly tokens: TokenStorageUseCase,
  ) {}

  get accessToken(): string | undefined {
    return this.cloud.main.accessToken
  }

  /** The renewal under way, which requests do well to wait for. */
  get renewal(): Promise<void> | undefined {
    return this.#renewal
  }

  renew(): Promise<void> {
    this.#renewal ??= this.#renew().finally(() => {
      this.#renewal = undefined
    })
    return this.#renewal
  }

  /** Takes up the stored session. Fails when there is none, or when its token ran out and can't be renewed. */
  async restore(): Promise<void> {
    const names = ['refreshToken', 'accessToken', 'email', 'password'] as const
    const [expiration, ...stored] = await Promise.all([
      this.tokens.getExpiration(),
      ...names.map(name => this.tokens.read(name)),
    ])
    if (stored.includes(undefined)) throw new AuthError('error')
    this.cloud.main.accessToken = stored[1]
    const leftMs = expiration === undefined ? 0 : expiration - Date.now()
    if (leftMs > refreshAheadMs) {
      AppLogger.d(`Token is still valid for ${Math.trunc(leftMs / 60_000)} minutes, skipping refresh`)
      return
    }
    AppLogger.i(`Token expires in ${Math.trunc(leftMs / 60_000)} minutes or already expired, refreshing`)
    try {
      await this.renew()
    } catch (error) {
      // Else the app opens with what it has stored, and the next request that is refused renews the token.
      if (isRefusal(error)) throw new AuthError('error', error)
      AppLogger.i(`The session is taken up without a renewal: ${error}`)
    }
  }

  /** Whether the cloud refuses the token even what everybody may ask. */
  async isRevoked(): Promise<boolean> {
    const { accessToken } = this
    return this.cloud.session.send({ ...getProfile(), accessToken }).then(
      () => false,
      error => isForbidden(error),
    )
  }

  /** Stores the tokens of an answer. What the answer doesn't name stays as it is. */
  async apply({ accessToken, refreshToken, expiredUnixTime }: TokenModel): Promise<void> {
    if (!accessToken) throw new AuthError('noToken')
    AppLogger.d('Update tokens')
    this.cloud.main.accessToken = accessToken
    await this.tokens.write({
      accessToken,
      ...(refreshToken ? { refreshToken } : {}),
      accessTokenExpiration: expiredUnixTime === undefined ? undefined : String(expiredUnixTime),
    })
  }

  /** The same user again. */
  async signInAgain(email: string, password: string, signal = this.cloud.userSignal): Promise<void> {
    await this.apply(await this.cloud.send(login(email, password), { signal }))
  }

  /**
   * Forgets the session. Who let the app remember them finds their e-mail filled in next time, and a guest whose session
   * `ranOut` as well: they go on where they were.
   */
  async clear({ ranOut = false } = {}): Promise<void> {
    AppLogger.d('Reset tokens')
    const renewal = this.#renewal
    this.cloud.forgetUser()
    // Given up by now, unless it is just storing its tokens: those have to go, too.
    await renewal?.catch(() => {})
    const keepsEmail = !this.tokens.isGuest || ranOut
    this.tokens.setGuest(false)
    await this.tokens.write({
      accessToken: undefined,
      refreshToken: undefined,
      accessTokenExpiration: undefined,
      password: undefined,
      userId: undefined,
      roles: undefined,
      ...(keepsEmail ? {} : { email: undefined }),
    })
  }

  async #renew(): Promise<void> {
    const signal = this.cloud.userSignal
    try {
      AppLogger.d('Try to refresh with token')
      await this.#renewWithToken(signal)
    } catch (error) {
      if (isWithoutConnection(error) || signal.aborted || (isRefusal(error) && isForbidden(error))) throw error
      AppLogger.d('Try to refresh with login')
      await this.#renewWithLogin(signal).catch(second => {
        // Without a remembered password it stays at what the cloud said to the token.
        throw second instanceof AuthError ? error : second
      })
    }
    this.renewedAt = performance.now()
  }

  async #renewWithToken(signal: AbortSignal): Promise<void> {
    const [refresh, access] = await Promise.all([this.tokens.read('refreshToken'), this.tokens.read('accessToken')])
    if (!refresh || !access) throw new AuthError('noToken')
    await this.apply(await this.cloud.session.send(refreshToken(access, refresh), { signal }))
  }

  async #renewWithLogin(signal: AbortSignal): Promise<void> {
    const [email, password] = await Promise.all([this.tokens.read('email'), this.tokens.read('password')])
    if (!email || !password) throw new AuthError('noToken')
    await this.signInAgain(email, password, signal)
  }
}

/** No answer within the limit is as good as no connection: outdoors both mean "later". */
export function isWithoutConnection(error: unknown): boolean {
  return error instanceof AppFailure && (error.kind === 'unreachable' || error.kind === 'timedOut')
}

function isForbidden(error: unknown): boolean {
  return error instanceof AppFailure && error.status === 403
}

/** The cloud has looked at the credentials and said no. An overload says no such thing. */
export function isRefusal(error: unknown): boolean {
  if (error instanceof AuthError) return error.reason === 'noToken' || isRefusal(error.cause)
  return error instanceof AppFailure && error.kind === 'refused' && error.status !== 408 && error.status !== 429
}
