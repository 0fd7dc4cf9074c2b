/*
 * Turns each request, response and failure into one text block and passes it to `AppLogger.d` as a
 * single debug entry. The three hooks share the trace ID in their titles, so blocks of parallel
 * requests can be matched. URLs go through `maskUriForLog`, headers through `headerLines` and
 * bodies through `bodyText`, so what gets hidden is decided in those places and not in the hooks.
 */
import { AppLogger } from '../diagnostics/app_logger'
import { maskJson } from '../diagnostics/log_masker'
import { maskUriForLog } from '../diagnostics/url_masker'
import type { AppFailure } from '../kernel/failure'
import type { CloudRequest, CloudResponse, HttpInterceptor } from './http_client'

/** Requests whose bodies are hidden entirely, since their content is personal. */
const privatePaths =
  /user-management\/user|device-management\/group|location-lookup\/|\/credentials|\/get-ice-server-config|\/v1\/user$|\/refresh-token$/

/**
 * Names must be lower case here, because iterating over `Headers` yields lower-case names and the
 * lookup is exact.
 */
const secretHeaders = new Set([
  ...['authorization', 'proxy-authorization', 'cookie', 'set-cookie', 'x-auth-token', 'x-amz-security-token'],
  ...['server', 'x-api-key', 'api-key'],
])

/** Longer bodies are cut: they don't help the reader of a log, but cost an old phone time and storage. */
const longestBody = 2000

const rule = '-----------------'

/** Logs one block for each request, response and failure, connected by the trace ID. */
export class CustomLogInterceptor implements HttpInterceptor {
  onRequest(request: CloudRequest): undefined {
    const { method, url, headers, body, traceId } = request
    write(
      `*** Request [TraceID: ${traceId}] ***`,
      `uri: ${maskUriForLog(url)}`,
      `method: ${method}`,
      headerLines(headers),
      body === undefined ? 'data: null' : `data: ${bodyText(body, url)}`,
    )
  }

  onResponse(response: CloudResponse, { url, traceId }: CloudRequest): void {
    write(`*** Response ->  [TraceID: ${traceId}] ***`, responseLines(response, url))
  }

  onFailure(failure: AppFailure, { url, traceId }: CloudRequest): undefined {
    const about = failure.body === undefined ? [] : [`Response Text: ${bodyText(failure.body, url)}`]
    write(
      `*** Network Error ->  [TraceID: ${traceId}] ***`,
      `uri: ${maskUriForLog(url)}`,
      `${failure.kind}, statusCode: ${failure.status ?? 'unknown'}`,
      ...about,
    )
  }
}

function write(title: string, ...lines: readonly string[]): void {
  AppLogger.d(['', rule, title, rule, ...lines, rule].join('\n'))
}

/**
 * The length is checked before parsing, so a long body costs neither parsing nor masking: a text
 * of 2001 characters is logged as "2001 characters", one of 2000 is parsed and masked.
 */
function responseLines({ status, headers, text }: CloudResponse, url: URL): string {
  const body = text.length > longestBody ? `${text.length} characters` : bodyText(parse(text), url)
  return [`uri: ${maskUriForLog(url)}`, `statusCode: ${status}`, headerLines(headers), `Response Text: ${body}`].join(
    '\n',
  )
}

function headerLines(headers: Headers): string {
  const lines = [...headers].map(([name, value]) => ` ${name}: ${secretHeaders.has(name) ? '**Hidden**' : value}`)
  return ['headers:', ...lines].join('\n')
}

function bodyText(body: unknown, url: URL): string {
  // The path is tested without its query, so the patterns that end in `$` match only at the end of
  // the path: `/api/v1/user` is hidden by `/v1/user$`, but `/api/v1/user/x` isn't.
  if (privatePaths.test(url.pathname)) return '**Hidden**'
  if (body instanceof FormData) return 'form data'
  // Masking comes before cutting, since it needs the whole value and the cut text is no longer
  // valid JSON. `JSON.stringify` returns undefined for an undefined body, which becomes an empty
  // text.
  return JSON.stringify(maskJson(body))?.slice(0, longestBody) ?? ''
}

/**
 * Text that isn't JSON, including an empty one, is passed on as a plain string, so logging doesn't
 * fail on it.
 */
function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
