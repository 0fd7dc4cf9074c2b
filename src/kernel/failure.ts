/**
 * Why an action of the user failed, in the kinds that pages distinguish:
 * - `refused`: rejected by the server; `code` is its error code, `status` the HTTP status
 * - `outage`: an error response that isn't in our server's error format, such as the error page of
 *   a proxy server; `status` is the HTTP status
 * - `unreachable`: no connection
 * - `timedOut`: no response within the limit
 * - `cancelled`: the caller stopped waiting
 * - `unclear`: it is unknown whether a change was applied, and the server couldn't be asked; with a
 *   `status` if the server had an outage
 * - `unreadable`: the response can't be parsed
 * - `unexpected`: an exception in the app itself
 */
export type FailureKind =
  'refused' | 'outage' | 'unreachable' | 'timedOut' | 'cancelled' | 'unclear' | 'unreadable' | 'unexpected'

export type DeviceRefusal = 'gone' | 'notAllowed'

interface FailureDetails {
  readonly status?: number
  readonly code?: string | undefined
  readonly body?: unknown
  readonly cause?: unknown
  readonly explanation?: string
}

export class AppFailure extends Error {
  override readonly name = 'AppFailure'
  readonly kind: FailureKind
  readonly status: number | undefined
  readonly code: string | undefined
  /** The complete error response, for the few callers that need more than its code. */
  readonly body: unknown
  /** Tells the user the reason. Replaces the general message of the failed action. */
  readonly explanation: string | undefined

  constructor(kind: FailureKind, about: string, more: FailureDetails = {}) {
    super(about, { cause: more.cause })
    this.kind = kind
    this.status = more.status
    this.code = more.code
    this.body = more.body
    this.explanation = more.explanation
  }

  /**
   * Whether the request failed because of the connection, not because the server rejected it. A change may have been
   * applied nevertheless.
   */
  get isConnectionFailure(): boolean {
    return this.kind === 'unreachable' || this.kind === 'timedOut' || this.kind === 'unclear'
  }

  /**
   * Why the server refused a request about a device: the device is `gone`, or the user is `notAllowed` to do this with
   * it. Trying again doesn't help.
   */
  get deviceRefusal(): DeviceRefusal | undefined {
    if (this.code === 'DeviceDoesNotExist') return 'gone'
    return this.code === 'UserDoesNotHavePermissionToDevice' ? 'notAllowed' : undefined
  }

  /**
   * Whether the server reports that something doesn't exist. It may do so without an error code. A 404 with a text as
   * its body comes from a gateway, and says nothing about it.
   */
  get isNotFound(): boolean {
    return this.status === 404 && (this.kind === 'refused' || (this.kind === 'outage' && typeof this.body !== 'string'))
  }

  /** Whether the server rejected the request. It may report without an error code that something doesn't exist. */
  get isRefused(): boolean {
    return this.kind === 'refused' || this.isNotFound
  }

  static from(error: unknown): AppFailure {
    if (error instanceof AppFailure) return error
    return new AppFailure('unexpected', error instanceof Error ? error.message : String(error), { cause: error })
  }
}
