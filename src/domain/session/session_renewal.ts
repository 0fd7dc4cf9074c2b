import { CloudProvider } from '../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import type { CloudAnswer, CloudRequest, Hook } from '../../cloud/http_client'
import { AppLogger } from '../../diagnostics/app_logger'
import type { AppFailure } from '../../kernel/failure'
import { inApp } from '../../kernel/scope'
import { AuthUseCase } from './auth_use_case'
import { isRefusal, isWithoutConnection, SessionUseCase } from './session_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'

const tokenStaysFreshMs = 60_000

/**
 * Repairs requests that were refused: renews the token once for all of them and sends each again. Ends the session when
 * the cloud refuses that, and notes when there is no connection.
 */
export class SessionRenewal implements Hook {
  /** To be asked for once, at the start. */
  static readonly provided = inApp(get => {
    const handler = new SessionRenewal(
      get(CloudProvider),
      get(SessionUseCase),
      get(TokenStorageUseCase),
      () => get(AuthUseCase),
      get(ConnectivityUseCase),
    )
    get(CloudProvider).main.hooks.push(handler)
    return handler
  })

  constructor(
    private readonly cloud: CloudProvider,
    private readonly session: SessionUseCase,
    private readonly tokens: TokenStorageUseCase,
    private readonly auth: () => AuthUseCase,
    private readonly connectivity: ConnectivityUseCase,
  ) {}

  /** A request made while the token is being renewed would only be refused. */
  async onRequest(request: CloudRequest): Promise<undefined> {
    if (!this.session.renewal) return
    await this.session.renewal.catch(() => {})
    this.#sign(request)
  }

  async onFailure(failure: AppFailure, request: CloudRequest): Promise<CloudAnswer | undefined> {
    if (failure.kind === 'unreachable') this.connectivity.markOffline()
    return failure.status === 401 || (failure.status === 403 && !this.#isTokenFresh)
      ? this.#renewAndRepeat(request, failure)
      : undefined
  }

  /** What a fresh token may not do the next one may not do either: the user has no right to it. */
  get #isTokenFresh(): boolean {
    return performance.now() - this.session.renewedAt < tokenStaysFreshMs
  }

  async #renewAndRepeat(request: CloudRequest, { status }: AppFailure): Promise<CloudAnswer | undefined> {
    if (!this.session.accessToken) return undefined
    if (!(await this.tokens.read('refreshToken'))) {
      // No renewal tells of a guest whether they have no right to this alone, or to anything any more.
      if (status === 401) await this.auth().forceSignOut('ranOut')
      else if (await this.session.isRevoked()) await this.auth().forceSignOut('revoked')
      return undefined
    }
    // Another token in the refused request means that it has been renewed since.
    const wasCurrent = request.headers.get('Authorization') === `Bearer ${this.session.accessToken}`
    if (wasCurrent && !(await this.#renew())) return undefined
    AppLogger.d('Refresh completed, resend request')
    this.#sign(request)
    return this.cloud.session.exchange(request)
  }

  /** Fails when nobody has refused it: then nobody has refused the request either, and it may go out again later. */
  async #renew(): Promise<boolean> {
    try {
      await this.session.renew()
      return true
    } catch (error) {
      if (isWithoutConnection(error)) this.connectivity.markOffline()
      // To go on offering a password that was changed elsewhere would end in a locked account.
      if (!isRefusal(error)) throw error
      await this.auth().forceSignOut('revoked')
      return false
    }
  }

  #sign(request: CloudRequest): void {
    if (this.session.accessToken) request.headers.set('Authorization', `Bearer ${this.session.accessToken}`)
  }
}
