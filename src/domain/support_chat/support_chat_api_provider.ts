import type { ApiCall, ApiCallSender } from '../../cloud/api_call'
import { ReliableApiCallSender } from '../../cloud/change_sender'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { HttpClient } from '../../cloud/http_client'
import type { ServerConnectionMonitor } from '../../cloud/idle_timeout_fetch'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { AppFailure } from '../../kernel/failure'
import { provideWhileSignedIn } from '../../kernel/scope'
import { SessionTokenUseCase } from '../session/session_token_use_case'

/**
 * Sends HTTP requests to the support service, which is separate from the app's main server. The content isn't logged,
 * and a refused request doesn't sign the user out.
 */
export class SupportChatApiProvider {
  static readonly provided = provideWhileSignedIn(
    get => new SupportChatApiProvider(get(ConnectivityUseCase), get(SessionTokenUseCase)),
  )

  readonly #closed = new AbortController()
  readonly #client: HttpClient
  readonly #changes: ReliableApiCallSender

  constructor(
    connection: ServerConnectionMonitor,
    private readonly session: Pick<SessionTokenUseCase, 'accessToken' | 'renew'>,
  ) {
    this.#client = new HttpClient(() => appBuildTimeSettings.supportChatUrl, connection)
    this.#changes = new ReliableApiCallSender(connection)
  }

  readonly send: ApiCallSender = <T>(operation: ApiCall<T>): Promise<T> => {
    const send: ApiCallSender = apiCall => this.#sendWithCurrentToken(apiCall)
    return operation.ifOutcomeUnknown ? this.#changes.send(operation, send, this.#closed.signal) : send(operation)
  }

  /** Sends a request, and if the service refuses the user's token, once more with a new one. */
  async #sendWithCurrentToken<T>(apiCall: ApiCall<T>): Promise<T> {
    const { accessToken } = this.session
    const headers = { 'X-API-Key': appBuildTimeSettings.supportChatKey }
    const send = (token: string | undefined) =>
      this.#client.send({ ...apiCall, headers, accessToken: token }, { signal: this.#closed.signal })
    try {
      return await send(accessToken)
    } catch (error) {
      if (AppFailure.from(error).status !== 401) throw error
      // Another request may have renewed the token in the meantime.
      if (this.session.accessToken === accessToken) await this.session.renew().catch(() => Promise.reject(error))
      return send(this.session.accessToken)
    }
  }

  dispose(): void {
    this.#closed.abort()
  }
}
