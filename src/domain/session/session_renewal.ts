import { CloudProvider } from '../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import type { CloudRequest, CloudResponse, Interceptor } from '../../cloud/http_client'
import { AppLogger } from '../../diagnostics/app_logger'
import type { AppFailure } from '../../kernel/failure'
import { inApp } from '../../kernel/scope'
import { AuthUseCase } from './auth_use_case'
import { isConnectionOrTimeoutError, isCredentialRefusal, SessionUseCase } from './session_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'

const tokenStaysFreshMs = 60_000

/**
 * Interceptor that renews the access token when requests are refused, once for all of them, and sends each again. Signs the
 * user out if the server refuses the renewal. Also reports a lost connection.
 */
export class SessionRenewal implements Interceptor {
  /** Get this once at start-up: it registers itself with the main HTTP client. */
  static readonly provided = inApp(get => {
    const interceptor = new SessionRenewal(
      get(CloudProvider),
      get(SessionUseCase),
      get(TokenStorageUseCase),
      () => get(AuthUseCase),
      get(ConnectivityUseCase),
    )
    get(CloudProvider).main.hooks.push(interceptor)
    return interceptor
  })

  constructor(
    private readonly cloud: CloudProvider,
    private readonly session: SessionUseCase,
    private readonly tokens: TokenStorageUseCase,
    private readonly auth: () => AuthUseCase,
    private readonly connectivity: ConnectivityUseCase,
  ) {}

  /** Waits for a renewal in progress: with the old token, the request would be refused. */
  async onRequest(request: CloudRequest): Promise<undefined> {
    if (!this.session.renewal) return
    await this.session.renewal.catch(() => {})
    this.#setToken(request)
  }

  async onFailure(failure: AppFailure, request: CloudRequest): Promise<CloudResponse | undefined> {
    if (failure.kind === 'unreachable') this.connectivity.markOffline()
    return failure.status === 401 || (failure.status === 403 && !this.#isTokenFresh)
      ? this.#renewAndRepeat(request, failure)
      : undefined
  }

  /**
   * Whether the token was renewed a moment ago. If it gets a 403 nevertheless, the user lacks the right, and another renewal
   * wouldn't help.
   */
  get #isTokenFresh(): boolean {
    return performance.now() - this.session.renewedAt < tokenStaysFreshMs
  }

  async #renewAndRepeat(request: CloudRequest, { status }: AppFailure): Promise<CloudResponse | undefined> {
    if (!this.session.accessToken) return undefined
    if (!(await this.tokens.read('refreshToken'))) {
      // A guest's session can't be renewed. After a 403, this checks whether only this request is forbidden.
      if (status === 401) await this.auth().forceSignOut('ranOut')
      else if (await this.session.isRevoked()) await this.auth().forceSignOut('revoked')
      return undefined
    }
    // If the refused request had another token, the token has been renewed since. Then it's enough to send the request
    // again.
    const wasCurrent = request.headers.get('Authorization') === `Bearer ${this.session.accessToken}`
    if (wasCurrent && !(await this.#renew())) return undefined
    AppLogger.d('Refresh completed, resend request')
    this.#setToken(request)
    return this.cloud.session.sendRequest(request)
  }

  /**
   * Resolves to false if the server refuses the renewal. Rejects if it fails otherwise, for example without a connection:
   * the user stays signed in, and the request can be retried later.
   */
  async #renew(): Promise<boolean> {
    try {
      await this.session.renew()
      return true
    } catch (error) {
      if (isConnectionOrTimeoutError(error)) this.connectivity.markOffline()
      if (!isCredentialRefusal(error)) throw error
      // Don't keep trying a password that was changed elsewhere: the server would lock the account.
      await this.auth().forceSignOut('revoked')
      return false
    }
  }

  #setToken(request: CloudRequest): void {
    if (this.session.accessToken) request.headers.set('Authorization', `Bearer ${this.session.accessToken}`)
  }
}
