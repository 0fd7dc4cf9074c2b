import { getProfile, login, refreshToken } from '../../cloud/api_calls/session'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { provideWhileAppIsOpen } from '../../kernel/scope'
import type { TokenModel } from '../../models/account'
import { AuthError } from './auth_error'
import { TokenStorageUseCase } from './token_storage_use_case'

const refreshAheadMs = 600_000

/**
 * Renews the access token to keep the user signed in. If the refresh token doesn't work, signs in again with the
 * stored password. Concurrent callers share one renewal.
 */
export class SessionTokenUseCase {
  static readonly provided = provideWhileAppIsOpen(
    get => new SessionTokenUseCase(get(CloudProvider), get(TokenStorageUseCase)),
  )

  /** When the last successful renewal ended, in `performance.now` time. */
  renewedAt = Number.NEGATIVE_INFINITY
  #renewal: Promise<void> | undefined
  /** The last sign-in for which the server has called the stored password wrong. */
  #wrongSignIn:
    | { readonly password: string; readonly replacedToken: string | undefined; readonly error: unknown }
    | undefined

  constructor(
    private readonly cloud: CloudProvider,
    private readonly tokens: TokenStorageUseCase,
  ) {}

  get accessToken(): string | undefined {
    return this.cloud.main.accessToken
  }

  /** The token renewal in progress, if any. New requests should wait for it. */
  get renewal(): Promise<void> | undefined {
    return this.#renewal
  }

  renew(): Promise<void> {
    this.#renewal ??= this.#renew().finally(() => {
      this.#renewal = undefined
    })
    return this.#renewal
  }

  /**
   * Restores the stored session. Rejects if there is none, or if its token is expiring and the server refuses to renew
   * it.
   */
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
      // Only fail if the server has rejected the credentials. After other errors, such as a missing connection, the
      // app opens with cached data. The token is then renewed when the server next refuses a request.
      if (isInvalidCredentialsError(error)) throw new AuthError('error', error)
      AppLogger.i(`Continuing without a token renewal: ${error}`)
    }
  }

  /**
   * Whether the session was revoked. Checks whether the server refuses even to load the user's own profile, which needs
   * no special rights.
   */
  async isRevoked(): Promise<boolean> {
    const { accessToken } = this
    return this.cloud.session.send({ ...getProfile(), accessToken }).then(
      () => false,
      // The user may have signed in again meanwhile.
      error => isForbidden(error) && accessToken === this.accessToken,
    )
  }

  /** Stores the tokens of a response. Without a new refresh token, the stored one stays. */
  async storeTokens({ accessToken, refreshToken, expiredUnixTime }: TokenModel): Promise<void> {
    if (!accessToken) throw new AuthError('noToken')
    AppLogger.d('Update tokens')
    this.cloud.main.accessToken = accessToken
    await this.tokens.write({
      accessToken,
      ...(refreshToken ? { refreshToken } : {}),
      hasNewPassword: undefined,
      accessTokenExpiration: expiredUnixTime === undefined ? undefined : String(expiredUnixTime),
    })
  }

  /** Signs in the current user again, without clearing their data. */
  async signInAgain(email: string, password: string, signal = this.cloud.userSignal): Promise<void> {
    await this.storeTokens(await this.cloud.send(login(email, password), { signal }))
  }

  /**
   * Deletes the session, but not the user's data: they continue where they were when they have signed in again. Call
   * `CloudProvider.endUserSession` before.
   */
  async clear(): Promise<void> {
    AppLogger.d('Reset tokens')
    // The renewal is aborted, but may still be storing its tokens. Wait, so that they are deleted, too.
    await this.#renewal?.catch(() => {})
    this.tokens.setGuest(false)
    await this.tokens.write({
      accessToken: undefined,
      refreshToken: undefined,
      accessTokenExpiration: undefined,
      password: undefined,
      hasNewPassword: undefined,
      userId: undefined,
      roles: undefined,
    })
  }

  async #renew(): Promise<void> {
    const signal = this.cloud.userSignal
    try {
      AppLogger.d('Try to refresh with token')
      await this.#renewWithToken(signal)
    } catch (error) {
      if (isConnectionOrTimeoutError(error) || signal.aborted) throw error
      // After a 403, the session was revoked, for example because the phone was stolen. Only continue if the reason may be
      // that the user has changed their password on this phone.
      const isRevoked = isInvalidCredentialsError(error) && isForbidden(error)
      if (isRevoked && !(await this.tokens.read('hasNewPassword'))) throw error
      AppLogger.d('Try to refresh with login')
      await this.#renewWithLogin(signal).catch(loginError => {
        // If signing in failed because no password is stored, throw the error of the first attempt instead, which
        // used the refresh token.
        throw loginError instanceof AuthError ? error : loginError
      })
    }
    this.renewedAt = performance.now()
  }

  async #renewWithToken(signal: AbortSignal): Promise<void> {
    const [refresh, access] = await Promise.all([this.tokens.read('refreshToken'), this.tokens.read('accessToken')])
    if (!refresh || !access) throw new AuthError('noToken')
    await this.storeTokens(await this.cloud.session.send(refreshToken(access, refresh), { signal }))
  }

  async #renewWithLogin(signal: AbortSignal): Promise<void> {
    const [email, password] = await Promise.all([this.tokens.read('email'), this.tokens.read('password')])
    if (!email || !password) throw new AuthError('noToken')
    const replacedToken = this.accessToken
    // Fail again without a request until there are new tokens: after some attempts with a wrong password, the server locks
    // the account. The stored password is wrong while the response to a password change is missing.
    const wrong = this.#wrongSignIn
    if (wrong?.password === password && wrong.replacedToken === replacedToken) throw wrong.error
    try {
      await this.signInAgain(email, password, signal)
    } catch (error) {
      // Other refusals may be temporary, such as that of a locked account.
      if (AppFailure.from(error).code === 'InvalidUsernameOrPassword')
        this.#wrongSignIn = { password, replacedToken, error }
      throw error
    }
  }
}

/** Treats a timeout like a missing connection: in both cases it's worth trying again later. */
export function isConnectionOrTimeoutError(error: unknown): boolean {
  return error instanceof AppFailure && (error.kind === 'unreachable' || error.kind === 'timedOut')
}

function isForbidden(error: unknown): boolean {
  return error instanceof AppFailure && error.status === 403
}

/**
 * Whether the server has checked the credentials and refused them. Timeouts and rate limits don't count, nor do
 * responses that consist of text: they may come from a gateway, and must not sign the user out.
 */
export function isInvalidCredentialsError(error: unknown): boolean {
  if (error instanceof AuthError) return error.reason === 'noToken' || isInvalidCredentialsError(error.cause)
  if (!(error instanceof AppFailure) || error.kind !== 'refused') return false
  return error.status !== 408 && error.status !== 429 && typeof error.body !== 'string'
}
