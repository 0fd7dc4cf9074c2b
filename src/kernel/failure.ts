/**
 * Why something that the user waits for didn't work, in the few kinds that a screen tells apart:
 * - `refused`: the cloud said no; `code` is its own word for why, `status` the HTTP status
 * - `outage`: an error came from the cloud that isn't its word, or from a gateway before it; `status` is that answer's
 * - `unreachable`: no connection came about
 * - `timedOut`: no answer within the limit
 * - `cancelled`: the caller gave up waiting
 * - `unclear`: a change may have been done or not, and the cloud couldn't be asked; with a `status` it had an outage
 * - `unreadable`: an answer came, but it makes no sense
 * - `unexpected`: a fault of our own
 */
export type FailureKind =
  'refused' | 'outage' | 'unreachable' | 'timedOut' | 'cancelled' | 'unclear' | 'unreadable' | 'unexpected'

interface FailureDetails {
  readonly status?: number
  readonly code?: string | undefined
  readonly body?: unknown
  readonly cause?: unknown
}

export class AppFailure extends Error {
  override readonly name = 'AppFailure'
  readonly kind: FailureKind
  readonly status: number | undefined
  readonly code: string | undefined
  /** The cloud's whole error answer, for the few callers that need more than its code. */
  readonly body: unknown

  constructor(kind: FailureKind, about: string, more: FailureDetails = {}) {
    super(about, { cause: more.cause })
    this.kind = kind
    this.status = more.status
    this.code = more.code
    this.body = more.body
  }

  /** Nobody has said no: the line was too bad. A change may have been done all the same. */
  get isLineLost(): boolean {
    return this.kind === 'unreachable' || this.kind === 'timedOut' || this.kind === 'unclear'
  }

  static from(error: unknown): AppFailure {
    if (error instanceof AppFailure) return error
    return new AppFailure('unexpected', error instanceof Error ? error.message : String(error), { cause: error })
  }
}
