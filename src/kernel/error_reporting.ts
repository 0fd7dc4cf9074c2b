import { Subject } from 'rxjs'

export interface ReportedError {
  readonly where: string
  readonly error: unknown
  /** A `failure` is logged as an error, an `oddity` only as a warning. */
  readonly kind: 'failure' | 'oddity'
}

/** Errors in low-level modules, which can't import the logger. Instead, the logger subscribes to this subject. */
export const reportedErrorStream = new Subject<ReportedError>()

export function reportError(where: string, error: unknown): void {
  reportedErrorStream.next({ where, error, kind: 'failure' })
}

export function reportWarning(what: string): void {
  reportedErrorStream.next({ where: what, error: undefined, kind: 'oddity' })
}

/** Runs a step and reports its exception instead of throwing, so that the next step runs as well. */
export function runSafely(where: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    reportError(where, error)
  }
}
