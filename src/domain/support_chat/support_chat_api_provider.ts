import type { ApiCall, ApiCallSender } from '../../cloud/api_call'
import { ReliableApiCallSender } from '../../cloud/change_sender'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { HttpClient } from '../../cloud/http_client'
import type { ServerConnectionMonitor } from '../../cloud/idle_timeout_fetch'
import { appBuildTimeSettings } from '../../kernel/build_time_settings'
import { provideWhileSignedIn } from '../../kernel/scope'
import { SessionTokenUseCase } from '../session/session_token_use_case'

/**
 * Sends HTTP requests to the support service, which is separate from the app's main server. The content isn't logged,
 * and a refused request doesn't sign the user out.
 */
export class SupportChatApiProvider {
  static readonly provided = provideWhileSignedIn(
    get => new SupportChatApiProvider(get(ConnectivityUseCase), () => get(SessionTokenUseCase).accessToken),
  )

  readonly #closed = new AbortController()
  readonly #client: HttpClient
  readonly #changes: ReliableApiCallSender

  constructor(
    connectionMonitor: ServerConnectionMonitor,
    private readonly token: () => string | undefined,
  ) {
    this.#client = new HttpClient(() => appBuildTimeSettings.supportChatUrl, connectionMonitor)
    this.#changes = new ReliableApiCallSender(connectionMonitor)
  }

  readonly send: ApiCallSender = <T>(operation: ApiCall<T>): Promise<T> => {
    const { signal } = this.#closed
    const headers = { 'X-API-Key': appBuildTimeSettings.supportChatKey }
    const sendOnce: ApiCallSender = apiCall =>
      this.#client.send({ ...apiCall, headers, accessToken: this.token() }, { signal })
    return operation.ifOutcomeUnknown ? this.#changes.send(operation, sendOnce, signal) : sendOnce(operation)
  }

  dispose(): void {
    this.#closed.abort()
  }
}
