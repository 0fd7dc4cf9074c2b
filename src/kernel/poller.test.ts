/*
 * Runs Poller on Vitest's fake clock, with promises settled by hand or by a timer, to pin down
 * when the next call is scheduled and when it isn't.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { waitMilliseconds } from '../utils/wait_milliseconds'
import { Poller } from './poller'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('polls one request at a time, continues after a failure, and stops when the callback says so', async () => {
  let answer: (value: 'again' | 'done') => void = () => {}
  const ask = vi.fn(() => new Promise<'again' | 'done'>(resolve => (answer = resolve)))
  const poller = new Poller(1000, ask)
  poller.start('now')
  poller.start('now')
  await vi.advanceTimersByTimeAsync(5000)
  expect(ask).toHaveBeenCalledOnce()
  ask.mockRejectedValueOnce(new Error('no answer'))
  answer('again')
  await vi.advanceTimersByTimeAsync(2000)
  // The first answer starts a 1000 ms pause; the call at 1000 rejects, and the one at 2000 is the
  // third, still pending.
  expect(ask).toHaveBeenCalledTimes(3)
  answer('done')
  await vi.advanceTimersByTimeAsync(5000)
  expect(ask).toHaveBeenCalledTimes(3)
  expect(poller.isRunning).toBe(false)
})

it('aborts the pending request when it is disposed', async () => {
  let signal: AbortSignal | undefined
  const poller = new Poller(1000, async pollSignal => {
    signal = pollSignal
    await waitMilliseconds(500)
    return 'again'
  })
  poller.start('now')
  poller.dispose()
  await vi.advanceTimersByTimeAsync(5000)
  expect(signal?.aborted).toBe(true)
  // The 500 ms wait has ended by now, and its 'again' started no new pause because the run was
  // aborted.
  expect(vi.getTimerCount()).toBe(0)
})
