import { CloudProvider } from '../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import type { CloudRequest, CloudResponse, HttpInterceptor } from '../../cloud/http_client'
import { AppLogger } from '../../diagnostics/app_logger'
import type { AppFailure } from '../../kernel/failure'
import { type DependencyGetter, provideWhileAppIsOpen } from '../../kernel/scope'
import { AuthUseCase } from './auth_use_case'
import { isConnectionOrTimeoutError, isInvalidCredentialsError, SessionTokenUseCase } from './session_token_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'

const tokenStaysFreshMs = 60_000

const dependenciesOf = (get: DependencyGetter) => ({
  cloud: get(CloudProvider),
  session: get(SessionTokenUseCase),
  tokens: get(TokenStorageUseCase),
  auth: () => get(AuthUseCase),
  connectivity: get(ConnectivityUseCase),
})

/**
 * Renews the access token when the server refuses requests, then sends these requests again. Requests that are refused
 * at the same time share one renewal. Signs the user out if the server refuses the renewal.
 */
export class SessionRenewal implements HttpInterceptor {
  /** Get this instance once at start-up. It then registers itself with the main HTTP client. */
  static readonly provided = provideWhileAppIsOpen(get => {
    const interceptor = new SessionRenewal(dependenciesOf(get))
    get(CloudProvider).main.hooks.push(interceptor)
    return interceptor
  })

  readonly #sentOffline = new WeakSet<CloudRequest>()

  constructor(private readonly services: ReturnType<typeof dependenciesOf>) {}

  /** Delays new requests while the token is being renewed: with the old token, they would be refused. */
  async onRequest(request: CloudRequest): Promise<undefined> {
    if (!this.services.connectivity.isOnline) this.#sentOffline.add(request)
    if (!this.services.session.renewal) return
    await this.services.session.renewal.catch(() => {})
    this.#setToken(request)
  }

  onResponse(_: CloudResponse, request: CloudRequest): void {
    this.services.connectivity.reportServerResponse({ wasSentOffline: this.#sentOffline.has(request) })
  }

  async onFailure(failure: AppFailure, request: CloudRequest): Promise<CloudResponse | undefined> {
    if (failure.kind === 'unreachable') this.services.connectivity.markOffline()
    return failure.status === 401 || (failure.status === 403 && !failure.deviceRefusal && !this.#isTokenFresh)
      ? this.#renewAndRepeat(request, failure)
      : undefined
  }

  /**
   * Whether the access token was renewed a moment ago. If the server still refuses a request with a 403, the user
   * lacks the rights for this request. Renewing the token again wouldn't help.
   */
  get #isTokenFresh(): boolean {
    return performance.now() - this.services.session.renewedAt < tokenStaysFreshMs
  }

  async #renewAndRepeat(request: CloudRequest, failure: AppFailure): Promise<CloudResponse | undefined> {
    if (!this.services.session.accessToken) return undefined
    // Read this before comparing the access tokens: a new one may arrive meanwhile.
    const refreshToken = await this.services.tokens.read('refreshToken')
    // If the refused request had another token, the token has been replaced since. Then it's enough to send the request
    // again.
    const wasCurrent = request.headers.get('Authorization') === `Bearer ${this.services.session.accessToken}`
    if (wasCurrent && !refreshToken) {
      // The session of a guest (a user without "Remember me") can't be renewed. After a 401, the session has expired,
      // so sign out. After a 403, first check whether the server refuses all requests or only this one.
      if (failure.status === 401) await this.services.auth().forceSignOut('ranOut', failure)
      else if (await this.services.session.isRevoked()) await this.services.auth().forceSignOut('revoked', failure)
      return undefined
    }
    if (wasCurrent && !(await this.#renew())) return undefined
    AppLogger.d('Refresh completed, resend request')
    this.#setToken(request)
    return this.services.cloud.session.sendRequest(request)
  }

  /**
   * Resolves to false if the server refuses the renewal. Rejects if it fails for another reason, such as a missing
   * connection: the user stays signed in, and the request can be retried later.
   */
  async #renew(): Promise<boolean> {
    try {
      await this.services.session.renew()
      return true
    } catch (error) {
      if (isConnectionOrTimeoutError(error)) this.services.connectivity.markOffline()
      if (!isInvalidCredentialsError(error)) throw error
      // Don't try again, because the server locks accounts after repeated attempts with a wrong password.
      await this.services.auth().forceSignOut('revoked', error)
      return false
    }
  }

  #setToken(request: CloudRequest): void {
    if (this.services.session.accessToken)
      request.headers.set('Authorization', `Bearer ${this.services.session.accessToken}`)
  }
}
