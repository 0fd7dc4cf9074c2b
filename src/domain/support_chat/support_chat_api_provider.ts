import { ChangeSender } from '../../cloud/change_sender'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { HttpClient } from '../../cloud/http_client'
import type { Connection } from '../../cloud/idle_timeout_fetch'
import type { Operation, SendOperation } from '../../cloud/operation'
import { homeScoped } from '../../kernel/scope'
import { buildSettings } from '../../kernel/settings'
import { SessionUseCase } from '../session/session_use_case'

/**
 * Sends HTTP requests to the support service, which is separate from the app's main server. The content isn't logged,
 * and a refused request doesn't sign the user out.
 */
export class SupportChatApiProvider {
  static readonly provided = homeScoped(
    get => new SupportChatApiProvider(get(ConnectivityUseCase), () => get(SessionUseCase).accessToken),
  )

  readonly #closed = new AbortController()
  readonly #client: HttpClient
  readonly #changes: ChangeSender

  constructor(
    line: Connection,
    private readonly token: () => string | undefined,
  ) {
    this.#client = new HttpClient(() => buildSettings.supportChatUrl, line)
    this.#changes = new ChangeSender(line)
  }

  readonly send: SendOperation = <T>(operation: Operation<T>): Promise<T> => {
    const { signal } = this.#closed
    const headers = { 'X-API-Key': buildSettings.supportChatKey }
    const ask: SendOperation = question =>
      this.#client.send({ ...question, headers, accessToken: this.token() }, { signal })
    return operation.ifOutcomeUnknown ? this.#changes.send(operation, ask, signal) : ask(operation)
  }

  dispose(): void {
    this.#closed.abort()
  }
}
