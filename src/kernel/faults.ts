import { Subject } from 'rxjs'

export interface Fault {
  readonly where: string
  readonly error: unknown
  /** An oddity is logged as a warning: the app can go on. */
  readonly kind: 'failure' | 'oddity'
}

/** Errors inside the lower layers. These can't import the logger, so the logger subscribes here. */
export const faults = new Subject<Fault>()

export function reportFault(where: string, error: unknown): void {
  faults.next({ where, error, kind: 'failure' })
}

export function noteOddity(what: string): void {
  faults.next({ where: what, error: undefined, kind: 'oddity' })
}

/** Runs a step and reports its exception instead of throwing, so that the next step runs as well. */
export function guarded(where: string, step: () => void): void {
  try {
    step()
  } catch (error) {
    reportFault(where, error)
  }
}
