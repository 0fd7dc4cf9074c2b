import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { waitMilliseconds } from '../../utils/wait_milliseconds'
import { waitForCardChargeResult } from './charge_result'

const lost = new AppFailure('unreachable', 'the connection broke')
const outage = new AppFailure('outage', 'a gateway gave up', { status: 504 })
const refusal = new AppFailure('refused', 'no', { status: 400, code: 'PaymentError' })

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each<[string, number, readonly [number, unknown?], string, number]>([
  ['accepts after 25 s', 25, [25], 'paid', 25],
  ['refuses after 25 s', Number.POSITIVE_INFINITY, [25, refusal], 'refused', 25],
  ['accepts after 70 s, when the request has timed out', 70, [40, lost], 'paid', 70],
  ['accepts after 70 s, but the connection broke at once', 70, [0, lost], 'paid', 70],
  ['never receives the request', Number.POSITIVE_INFINITY, [0, lost], 'notPaid', 120],
  ['takes longer than a gateway', 70, [60, outage], 'paid', 70],
])('finds the result of a charge if the bank %s', async (_, paidAtS, [answeredAtS, error], expected, atS) => {
  const startedAt = Date.now()
  const passedS = () => (Date.now() - startedAt) / 1000
  const request = waitMilliseconds(answeredAtS * 1000).then(() => {
    if (error) throw error
  })
  const checkPayment = async (isPending: boolean) => {
    if (passedS() >= paidAtS) return 'paid'
    return isPending ? undefined : 'notPaid'
  }
  const ended = waitForCardChargeResult({
    sentAt: startedAt,
    request,
    checkPayment,
    signal: new AbortController().signal,
  }).then(result => ({ result, endedAtS: passedS() }))
  await vi.advanceTimersByTimeAsync(150_000)
  const { result, endedAtS } = await ended
  expect(result.kind === 'found' ? result.found : result.kind.replace('accepted', 'paid')).toBe(expected)
  expect(endedAtS).toBeGreaterThanOrEqual(atS)
  expect(endedAtS).toBeLessThan(atS + 10)
})
