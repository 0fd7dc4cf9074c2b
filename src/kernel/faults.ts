import { Subject } from 'rxjs'

export interface Fault {
  readonly where: string
  readonly error: unknown
  /** Something odd that the app can live with is only noted. */
  readonly kind: 'failure' | 'oddity'
}

/** What goes wrong inside the mechanisms. They stand below the log, so the log listens here. */
export const faults = new Subject<Fault>()

export function reportFault(where: string, error: unknown): void {
  faults.next({ where, error, kind: 'failure' })
}

export function noteOddity(what: string): void {
  faults.next({ where: what, error: undefined, kind: 'oddity' })
}

/** Runs a step whose failure must not keep the next one from running. */
export function guarded(where: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    reportFault(where, error)
  }
}
