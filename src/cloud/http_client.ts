import { maskUriForLog } from '../diagnostics/url_masker'
import { AppFailure } from '../kernel/failure'
import { parseObjectWithSchema } from '../models/json_schemas'
import { generateUuid } from '../utils/generate_uuid'
import type { ApiCall, QueryParameterValue } from './api_call'
import { cloudErrorCode, isCloudErrorResponseBody } from './cloud_error'
import { fetchWithIdleTimeout, type ServerConnectionMonitor } from './idle_timeout_fetch'

export interface CloudRequest {
  readonly method: string
  readonly url: URL
  readonly headers: Headers
  readonly body: unknown
  readonly idleTimeoutMs: number | undefined
  readonly isReadOnly: boolean
  /** See `ApiCall`. Responses with these codes count as successful. */
  readonly emptyListCodes?: readonly string[] | undefined
  readonly keepalive?: boolean
  readonly signal: AbortSignal | undefined
  /** Random ID that connects the log entries of a request and its response. */
  readonly traceId: string
}

export interface CloudResponse {
  readonly status: number
  readonly headers: Headers
  readonly text: string
}

/**
 * Hooks into a client's requests and responses, for example to add headers. Interceptors run in the order of the
 * client's `hooks`. If `onRequest` returns a response, the request isn't sent. If `onFailure` returns a response, the
 * request counts as successful.
 */
export interface HttpInterceptor {
  onRequest?(request: CloudRequest): CloudResponse | undefined | Promise<CloudResponse | undefined>
  onResponse?(response: CloudResponse, request: CloudRequest): void
  onFailure?(failure: AppFailure, request: CloudRequest): CloudResponse | undefined | Promise<CloudResponse | undefined>
}

export interface HttpRequestOptions {
  readonly signal?: AbortSignal | undefined
}

/** Sends API calls to one host and parses the responses. Any error becomes an `AppFailure`. */
export class HttpClient {
  readonly hooks: HttpInterceptor[] = []
  accessToken: string | undefined

  constructor(
    private readonly baseUrl: () => string,
    private readonly connection?: ServerConnectionMonitor,
  ) {}

  async send<T>(apiCall: ApiCall<T>, { signal }: HttpRequestOptions = {}): Promise<T> {
    const request = this.#prepare(apiCall, signal)
    return read(apiCall, request, await this.sendRequest(request))
  }

  /** Sends a complete request, for example to repeat it with a new access token. */
  async sendRequest(request: CloudRequest): Promise<CloudResponse> {
    try {
      const response = (await this.#getResponseFromHooks(request)) ?? (await fetchResponse(request, this.connection))
      request.signal?.throwIfAborted()
      if (!isSuccessful(response)) {
        const failure = refusal(request, response)
        if (!request.emptyListCodes?.includes(failure.code ?? '')) throw failure
      }
      for (const hook of this.hooks) hook.onResponse?.(response, request)
      return response
    } catch (error) {
      const failure = request.signal?.aborted ? cancellation(request, error) : AppFailure.from(error)
      for (const hook of this.hooks) {
        const repaired = await hook.onFailure?.(failure, request)
        if (repaired) return repaired
      }
      // A hook may have signed the user out, which aborts the user's requests. Nobody needs to know about this failure then.
      throw request.signal?.aborted ? cancellation(request, failure) : failure
    }
  }

  #prepare(apiCall: ApiCall<unknown>, signal: AbortSignal | undefined): CloudRequest {
    const { host, method, body, idleTimeoutMs, emptyListCodes, accessToken = this.accessToken } = apiCall
    const isReadOnly = method === 'GET' || apiCall.isReadOnly === true
    const baseUrl = typeof host === 'object' ? host.baseUrl() : this.baseUrl()
    const url = new URL(baseUrl.replace(/\/$/, '') + apiCall.path)
    for (const [key, value] of Object.entries(apiCall.query ?? {})) appendQuery(url, key, value)
    const headers = new Headers({ Accept: 'application/json' })
    if (apiCall.body !== undefined && !(apiCall.body instanceof FormData)) {
      headers.set('Content-Type', 'application/json')
    }
    if (accessToken) headers.set('Authorization', `Bearer ${accessToken}`)
    for (const [name, value] of Object.entries(apiCall.headers ?? {})) headers.set(name, value)
    const keepalive = apiCall.keepalive ?? false
    return {
      method,
      url,
      headers,
      body,
      idleTimeoutMs,
      isReadOnly,
      emptyListCodes,
      keepalive,
      signal,
      traceId: generateUuid().replaceAll('-', ''),
    }
  }

  async #getResponseFromHooks(request: CloudRequest): Promise<CloudResponse | undefined> {
    for (const hook of this.hooks) {
      const response = await hook.onRequest?.(request)
      if (response) return response
    }
    return undefined
  }
}

function appendQuery(url: URL, key: string, value: QueryParameterValue): void {
  if (value === undefined) return
  for (const each of Array.isArray(value) ? value : [value]) url.searchParams.append(key, String(each))
}

async function fetchResponse(
  request: CloudRequest,
  connection: ServerConnectionMonitor | undefined,
): Promise<CloudResponse> {
  const { method, url, headers, body, idleTimeoutMs, isReadOnly, keepalive = false, signal } = request
  const isUpload = body instanceof FormData
  const encoded = body === undefined || isUpload ? body : JSON.stringify(body)
  // The browser's HTTP cache would keep the user's data after a sign-out.
  const cache = 'no-store' as const
  const init = { method, headers, cache, keepalive, ...(encoded !== undefined && { body: encoded }) }
  const read = async (response: Response) => {
    const text = await response.text()
    if (isCaptivePortalPage(response, text)) {
      throw new AppFailure('unreachable', `${describe(request)} was answered with a page`)
    }
    return { status: response.status, headers: response.headers, text }
  }
  return fetchWithIdleTimeout(url, init, read, {
    about: describe(request),
    isReadOnly,
    isUpload,
    idleTimeoutMs,
    connection,
    signal,
  })
}

/**
 * Whether the response is the login page of a public Wi-Fi network instead of our server's response. Error pages of a
 * gateway aren't included: they have a status of 500 or more.
 */
const isCaptivePortalPage = ({ status, headers }: Response, text: string): boolean =>
  status < 500 && (/^\s*<(?!\?xml)/.test(text) || headers.get('content-type')?.startsWith('text/html') === true)

function cancellation(request: CloudRequest, cause: unknown): AppFailure {
  return new AppFailure('cancelled', `${describe(request)} was cancelled`, { cause })
}

const isSuccessful = ({ status }: CloudResponse): boolean => status >= 200 && status <= 299

/**
 * Creates the error for an unsuccessful response. If the body isn't in our server's error format, the response comes
 * from a gateway.
 */
function refusal(request: CloudRequest, { status, text }: CloudResponse): AppFailure {
  const body = parseJson(text)
  const code = isCloudErrorResponseBody(body) ? cloudErrorCode(body) : undefined
  const kind = status < 500 && code !== undefined ? 'refused' : 'outage'
  return new AppFailure(kind, `${describe(request)}: ${status}`, { status, code, body })
}

/** Describes a request in an error message. Omits personal data, since error messages end up in logs. */
function describe({ method, url }: CloudRequest): string {
  return `${method} ${maskUriForLog(url)}`
}

function read<T>(apiCall: ApiCall<T>, request: CloudRequest, response: CloudResponse): T {
  if (!apiCall.responseSchema) return undefined as T
  const body = isSuccessful(response) ? parseJson(response.text) : []
  const record = parseObjectWithSchema(apiCall.responseSchema, body, describe(request))
  if (record) return record.data
  throw new AppFailure('unreadable', `${describe(request)} can't be read`, { status: response.status })
}

/** Parses the body of a response. Returns undefined if it's empty, and the text itself if it isn't JSON. */
function parseJson(text: string): unknown {
  if (text === '') return undefined
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
