import { maskUriForLog } from '../diagnostics/url_masker'
import { AppFailure } from '../kernel/failure'
import { readRecord } from '../models/json'
import { newId } from '../utils/new_id'
import { cloudErrorCode, isCloudsWord } from './cloud_error'
import type { Operation, QueryValue } from './operation'
import { fetchPatiently, type Line } from './patient_fetch'

export interface CloudRequest {
  readonly method: string
  readonly url: URL
  readonly headers: Headers
  readonly body: unknown
  readonly timeoutMs: number | undefined
  readonly isQuestion: boolean
  readonly cache: RequestCache
  readonly keepalive?: boolean
  readonly signal: AbortSignal | undefined
  /** Connects the log entries of one request. */
  readonly traceId: string
}

export interface CloudAnswer {
  readonly status: number
  readonly headers: Headers
  readonly text: string
}

/**
 * Interceptor of a client's requests and responses. Hooks run in the order of the client's list. If `onRequest` returns a
 * response, nothing is sent. If `onFailure` returns one, the request counts as successful.
 */
export interface Hook {
  onRequest?(request: CloudRequest): CloudAnswer | undefined | Promise<CloudAnswer | undefined>
  onAnswer?(answer: CloudAnswer, request: CloudRequest): void
  onFailure?(failure: AppFailure, request: CloudRequest): CloudAnswer | undefined | Promise<CloudAnswer | undefined>
}

export interface SendOptions {
  readonly signal?: AbortSignal | undefined
}

/** Sends operations to one host and parses the responses. Any error becomes an `AppFailure`. */
export class HttpClient {
  readonly hooks: Hook[] = []
  accessToken: string | undefined

  constructor(
    private readonly baseUrl: () => string,
    private readonly line?: Line,
  ) {}

  async send<T>(operation: Operation<T>, { signal }: SendOptions = {}): Promise<T> {
    const request = this.#prepare(operation, signal)
    return read(operation, request, await this.exchange(request))
  }

  /** Sends a prepared request, which may come from another client. */
  async exchange(request: CloudRequest): Promise<CloudAnswer> {
    try {
      const answer = (await this.#answerFromHooks(request)) ?? (await fetchAnswer(request, this.line))
      request.signal?.throwIfAborted()
      if (answer.status < 200 || answer.status > 299) throw refusal(request, answer)
      for (const hook of this.hooks) hook.onAnswer?.(answer, request)
      return answer
    } catch (error) {
      const failure = request.signal?.aborted ? cancellation(request, error) : AppFailure.from(error)
      for (const hook of this.hooks) {
        const repaired = await hook.onFailure?.(failure, request)
        if (repaired) return repaired
      }
      throw failure
    }
  }

  #prepare(operation: Operation<unknown>, signal: AbortSignal | undefined): CloudRequest {
    const { host, method, body, timeoutMs, accessToken = this.accessToken } = operation
    const isQuestion = method === 'GET' || operation.isQuestion === true
    const isOutside = typeof host === 'object'
    const url = new URL((isOutside ? host.baseUrl() : this.baseUrl()).replace(/\/$/, '') + operation.path)
    for (const [key, value] of Object.entries(operation.query ?? {})) appendQuery(url, key, value)
    const headers = new Headers({ Accept: 'application/json' })
    if (operation.body !== undefined && !(operation.body instanceof FormData)) {
      headers.set('Content-Type', 'application/json')
    }
    if (accessToken) headers.set('Authorization', `Bearer ${accessToken}`)
    for (const [name, value] of Object.entries(operation.headers ?? {})) headers.set(name, value)
    // The browser's HTTP cache would keep the user's data after sign-out.
    const cache = isOutside ? 'default' : 'no-store'
    const keepalive = operation.outlivesPage ?? false
    return {
      method,
      url,
      headers,
      body,
      timeoutMs,
      isQuestion,
      cache,
      keepalive,
      signal,
      traceId: newId().replaceAll('-', ''),
    }
  }

  async #answerFromHooks(request: CloudRequest): Promise<CloudAnswer | undefined> {
    for (const hook of this.hooks) {
      const answer = await hook.onRequest?.(request)
      if (answer) return answer
    }
    return undefined
  }
}

function appendQuery(url: URL, key: string, value: QueryValue): void {
  if (value === undefined) return
  for (const each of Array.isArray(value) ? value : [value]) url.searchParams.append(key, String(each))
}

async function fetchAnswer(request: CloudRequest, line: Line | undefined): Promise<CloudAnswer> {
  const { method, url, headers, body, timeoutMs, isQuestion, cache, keepalive = false, signal } = request
  const isUpload = body instanceof FormData
  const encoded = body === undefined || isUpload ? body : JSON.stringify(body)
  const init = { method, headers, cache, keepalive, ...(encoded !== undefined && { body: encoded }) }
  const read = async (response: Response) => {
    const text = await response.text()
    if (isFromSomeoneElse(response, text)) {
      throw new AppFailure('unreachable', `${describe(request)} was answered with a page`)
    }
    return { status: response.status, headers: response.headers, text }
  }
  return fetchPatiently(url, init, read, {
    about: describe(request),
    isQuestion,
    isUpload,
    silenceMs: timeoutMs,
    line,
    signal,
  })
}

/** Whether the response is the login page of a guest network (captive portal). Error pages of a gateway have status 5xx. */
const isFromSomeoneElse = ({ status, headers }: Response, text: string): boolean =>
  status < 500 && (/^\s*<(?!\?xml)/.test(text) || headers.get('content-type')?.startsWith('text/html') === true)

function cancellation(request: CloudRequest, cause: unknown): AppFailure {
  return new AppFailure('cancelled', `${describe(request)} was cancelled`, { cause })
}

/** An error that isn't in our server's format comes from a gateway. */
function refusal(request: CloudRequest, { status, text }: CloudAnswer): AppFailure {
  const body = parseJson(text)
  const code = isCloudsWord(body) ? cloudErrorCode(body) : undefined
  const kind = status < 500 && code !== undefined ? 'refused' : 'outage'
  return new AppFailure(kind, `${describe(request)}: ${status}`, { status, code, body })
}

/** Describes a request for error messages, which end up in logs: without personal data. */
function describe({ method, url }: CloudRequest): string {
  return `${method} ${maskUriForLog(url)}`
}

function read<T>(operation: Operation<T>, request: CloudRequest, answer: CloudAnswer): T {
  if (!operation.answer) return undefined as T
  const record = readRecord(operation.answer, parseJson(answer.text), describe(request))
  if (record) return record.data
  throw new AppFailure('unreadable', `${describe(request)} can't be read`, { status: answer.status })
}

/** Undefined for an empty body. Text that isn't JSON is returned as it is. */
function parseJson(text: string): unknown {
  if (text === '') return undefined
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
