import { AppLogger } from '../../diagnostics/app_logger'
import { ageMs } from '../../kernel/clock'
import { AppFailure } from '../../kernel/failure'
import { pause } from '../../utils/pause'
import { isClearNo } from './plan_refusals'

/** A bank may take that long, also when the app has lost the connection: until then "not paid" only means "not yet". */
const bankLimitMs = 120_000
/** When there is no response by then, the app looks at what was paid for while it goes on waiting. */
const lateMs = 15_000
const pausesMs = [1000, 2000, 4000, 8000]

export type ChargeResult<T> =
  | { readonly kind: 'accepted' }
  | { readonly kind: 'refused'; readonly refusal: unknown }
  /** The response was late or lost, and `look` has found this. */
  | { readonly kind: 'found'; readonly found: T }

interface Charge<T> {
  /** As of `Date.now()`. */
  readonly sentAt: number
  /** Missing when it was sent by an app that was closed meanwhile. */
  readonly request?: Promise<unknown>
  /**
   * Tells by other requests whether it was paid, or undefined when that isn't known. While it `isPending` the card may
   * still be charged. Never rejects.
   */
  readonly look: (isPending: boolean) => Promise<T | undefined>
  readonly signal: AbortSignal
}

/**
 * Resolves when it is clear how a request that charges a card has ended. Such a request is never sent again: the first
 * one may still be at the bank. Rejects only when the signal is aborted.
 */
export async function resultOfCharge<T>({ sentAt, request, look, signal }: Charge<T>): Promise<ChargeResult<T>> {
  const response: { isAwaited: boolean; result?: ChargeResult<T> } = { isAwaited: request !== undefined }
  const hasEnded = new AbortController()
  const wait = (ms: number) => pause(ms, response.isAwaited ? AbortSignal.any([signal, hasEnded.signal]) : signal)
  const end = (result?: ChargeResult<T>) => {
    Object.assign(response, { isAwaited: false, result })
    hasEnded.abort()
  }
  request?.then(
    () => end({ kind: 'accepted' }),
    error => {
      if (isClearNo(error)) return end({ kind: 'refused', refusal: error })
      AppLogger.w(`Nobody knows yet whether it was paid: ${error}`)
      end()
    },
  )
  if (request) await wait(lateMs)
  for (let attempt = 0; !signal.aborted; attempt++) {
    if (response.result) return response.result
    const found = await look(response.isAwaited || ageMs(sentAt) < bankLimitMs)
    if (found !== undefined) return response.result ?? { kind: 'found', found }
    await wait(pausesMs[Math.min(attempt, pausesMs.length - 1)] ?? 0)
  }
  throw new AppFailure('cancelled', 'The user has left')
}
