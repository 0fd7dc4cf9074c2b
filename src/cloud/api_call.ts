import type * as z from 'zod/mini'

/** A third-party service. It never gets the user's token. */
export interface ThirdPartyServerConfig {
  readonly baseUrl: () => string
}

/**
 * Where a request is sent. `main`: our server in the user's region. `lookup`: our server that handles sign-in for all
 * regions.
 */
type CloudHost = 'main' | 'lookup' | ThirdPartyServerConfig
export type QueryParameterValue = string | number | boolean | undefined | readonly string[]
type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

export type ApiCallSender = <Q>(apiCall: ApiCall<Q>) => Promise<Q>

/**
 * After the response to a change was lost, checks with other requests whether the change was applied. Resolves to
 * `unclear` if this can't be determined any more.
 */
export type ApiCallOutcomeCheck = (ask: ApiCallSender) => Promise<boolean | 'unclear'>

interface Details<T> {
  /**
   * Arrays are sent as one parameter for each element: if there may be hundreds, use `sendInBatches`. Undefined values
   * are omitted.
   */
  readonly query?: Readonly<Record<string, QueryParameterValue>>
  /** Sent as JSON, unless it is a `FormData`. */
  readonly body?: unknown
  /** Schema of the response. Without it, the body is ignored. */
  readonly responseSchema?: z.ZodMiniType<T>
  readonly host?: CloudHost
  /** Headers in addition to the default ones. A header with the same name replaces the default one. */
  readonly headers?: Readonly<Record<string, string>>
  /** Time without any data after which the request fails, if it differs from the default. */
  readonly idleTimeoutMs?: number
  /** Whether a POST only reads data, like a GET. It can be repeated safely then. */
  readonly isReadOnly?: boolean
  /**
   * What to do if the outcome of a change is unknown, for example because the connection broke. `repeat` sends an
   * idempotent change again. For other changes, pass a function that checks whether the change was applied.
   */
  readonly ifOutcomeUnknown?: 'repeat' | ApiCallOutcomeCheck
  /**
   * What an idempotent change is about, written as a path. Changes of the same thing are sent one after the other. Only
   * needed if the change's own path doesn't begin with that thing.
   */
  readonly about?: string
  /**
   * Error codes which probably mean that the same request has succeeded before. Browsers resend a request by themselves
   * if a reused connection breaks, and the app only sees the second response. `404` stands for any response by which
   * the server reports that something doesn't exist.
   */
  readonly alreadyAppliedCodes?: readonly (string | 404)[]
  /** Error codes with which the server says that there is nothing to load. They count as an empty list. */
  readonly emptyListCodes?: readonly string[]
  /** Completes the request even if the app is closed. Only for small bodies: browsers allow 64 kB in total. */
  readonly keepalive?: boolean
  /** Access token for this request. By default, the request uses the token of its `HttpClient`. */
  readonly accessToken?: string | undefined
}

/** An API call as a plain value: what to send where, and how to parse the response. */
export interface ApiCall<T> extends Details<T> {
  readonly method: Method
  readonly path: string
}

/**
 * After a lost response, an API call can check whether its change was applied anyway. The check can't restore the
 * response's content, so it is only allowed if the result may be undefined.
 */
type AllowedOutcomeChecks<T> = undefined extends T
  ? unknown
  : { readonly ifOutcomeUnknown?: 'repeat'; readonly alreadyAppliedCodes?: never }

export function defineApiCall<T = void>(
  method: Method,
  path: string,
  details: Details<T> & AllowedOutcomeChecks<T> = {} as Details<T> & AllowedOutcomeChecks<T>,
): ApiCall<T> {
  return { method, path, ...details }
}

/**
 * Options for requests that charge the user's card. A bank may take longer to respond than the server usually does.
 * These requests are never repeated: the bank may still be processing the first one, and the user would pay twice.
 * `waitForCardChargeResult` determines the outcome instead.
 */
export const cardChargeApiCallOptions = { idleTimeoutMs: 90_000 } as const

/**
 * Template tag that builds the path of a request. It encodes all values, because a value from a QR code, a link or
 * typed text must not lead to another endpoint.
 */
export function buildApiPath(literals: TemplateStringsArray, ...values: readonly (string | number)[]): string {
  return literals.reduce((text, literal, at) => {
    const value = String(values[at - 1])
    // Encoding isn't enough here: browsers resolve "." and ".." in a path even if they are encoded.
    if (value === '' || value === '.' || value === '..') throw new RangeError(`"${value}" can't stand in a path`)
    return text + encodeURIComponent(value) + literal
  })
}
