import { AppLogger } from '../../diagnostics/app_logger'
import { AppFailure } from '../../kernel/failure'
import { waitMilliseconds } from '../../utils/wait_milliseconds'
import { isRequestRefusedByServer } from './plan_errors'

/**
 * How long a bank may take to charge a card. Until then, a plan that looks unpaid may still get paid. Only the time
 * counts in which the app was awake: if the phone falls asleep right after the payment, the request may only reach the
 * server when it wakes up.
 */
const bankLimitMs = 120_000
/** If there is no response after this time, the app checks with other requests whether the charge was paid. */
const lateMs = 15_000
const pausesMs = [1000, 2000, 4000, 8000]
/** On a weak connection, a check rarely takes longer. If one does, the phone was probably asleep. */
const maxCheckMs = 30_000

type ChargeResult<T> =
  | { readonly kind: 'accepted' }
  | { readonly kind: 'refused'; readonly refusal: unknown }
  /** The response was late or lost, so `checkPayment` was called. `found` is its result. */
  | { readonly kind: 'found'; readonly found: T }

interface Charge<T> {
  /**
   * Undefined if the app was closed after sending the request. The bank's time limit then starts again: the phone's
   * clock may have been corrected since, so it can't tell when the request was sent.
   */
  readonly request?: Promise<unknown>
  /**
   * Finds out with other requests whether the charge was paid. Resolves to undefined if this isn't clear yet.
   * `isPending` tells whether the card may still be charged. If so, even a charge that looks unpaid counts as
   * unclear. Never rejects.
   */
  readonly checkPayment: (isPending: boolean) => Promise<T | undefined>
  readonly signal: AbortSignal
}

/**
 * Waits until it's clear whether a request has charged the payment card. Never sends the request again, since the
 * bank may still be processing it. Rejects only if the signal is aborted.
 */
export async function waitForCardChargeResult<T>({
  request,
  checkPayment,
  signal,
}: Charge<T>): Promise<ChargeResult<T>> {
  const response: { isAwaited: boolean; result?: ChargeResult<T> } = { isAwaited: request !== undefined }
  const hasEnded = new AbortController()
  let awakeMs = 0
  /** Adds the duration to `awakeMs`, but at most `maxMs`: if it took longer, the phone was asleep. */
  const measure = async <R>(work: Promise<R>, maxMs: number): Promise<R> => {
    const startMs = performance.now()
    const result = await work
    awakeMs += Math.min(performance.now() - startMs, maxMs)
    return result
  }
  const wait = (ms: number) =>
    measure(waitMilliseconds(ms, response.isAwaited ? AbortSignal.any([signal, hasEnded.signal]) : signal), ms)
  const finish = (result?: ChargeResult<T>) => {
    Object.assign(response, { isAwaited: false, result })
    hasEnded.abort()
  }
  request?.then(
    () => finish({ kind: 'accepted' }),
    error => {
      if (isRequestRefusedByServer(error)) return finish({ kind: 'refused', refusal: error })
      AppLogger.w(`The outcome of the payment is unknown: ${error}`)
      finish()
    },
  )
  if (request) await wait(lateMs)
  for (let attempt = 0; !signal.aborted; attempt++) {
    if (response.result) return response.result
    const found = await measure(checkPayment(response.isAwaited || awakeMs < bankLimitMs), maxCheckMs)
    if (found !== undefined) return response.result ?? { kind: 'found', found }
    // Don't wait if the response has arrived during the check.
    if (!response.result) await wait(pausesMs[Math.min(attempt, pausesMs.length - 1)] ?? 0)
  }
  throw new AppFailure('cancelled', 'The user signed out before the outcome of the payment was known')
}
