import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { waitMilliseconds } from '../utils/wait_milliseconds'
import { DeduplicatedRequest } from './deduplicated_request'
import { Poller } from './poller'
import { RequestCache } from './request_cache'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('Poller', () => {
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
    expect(vi.getTimerCount()).toBe(0)
  })
})

describe('DeduplicatedRequest', () => {
  it('shares a pending request, restarts after a change or a long wait, and is stale after a failure', async () => {
    const answers: ((state: 'ready' | 'failed') => void)[] = []
    const load = new DeduplicatedRequest(() => new Promise(resolve => answers.push(resolve)), 15_000)
    const ended = vi.fn()
    void load.run().then(ended)
    void load.run()
    expect(answers).toHaveLength(1)
    void load.run('after')
    answers[0]?.('failed')
    await vi.advanceTimersByTimeAsync(0)
    expect([answers.length, ended.mock.calls.length, load.isFresh(60_000)]).toEqual([2, 0, true])
    answers[1]?.('ready')
    await vi.advanceTimersByTimeAsync(0)
    expect(ended).toHaveBeenCalledOnce()
    vi.setSystemTime(Date.now() + 60_000)
    expect(load.isFresh(60_000)).toBe(false)

    void load.run()
    vi.setSystemTime(Date.now() + 15_000)
    void load.run()
    expect(answers).toHaveLength(4)
    answers[3]?.('failed')
    await vi.advanceTimersByTimeAsync(0)
    expect(load.isFresh(60_000)).toBe(true)
    vi.setSystemTime(Date.now() + 3000)
    expect(load.isFresh(60_000)).toBe(false)
  })
})

describe('RequestCache', () => {
  it('sends one request for all callers, and another only to reload', async () => {
    const fetch = vi.fn(async (key: string) => `${key}${fetch.mock.calls.length}`)
    const loader = new RequestCache(fetch)
    expect(await Promise.all([loader.load('a'), loader.load('a', 'again'), loader.load('b')])).toEqual([
      'a1',
      'a1',
      'b2',
    ])
    expect(await loader.load('a')).toBe('a1')
    expect(await loader.load('a', 'again')).toBe('a3')
  })

  it('restarts after a change, and gives earlier callers the new response, too', async () => {
    const answers: ((text: string) => void)[] = []
    const fetch = (_: string, signal: AbortSignal) =>
      new Promise<string>((resolve, reject) => {
        answers.push(resolve)
        signal.addEventListener('abort', () => reject(signal.reason))
      })
    const loader = new RequestCache(fetch)
    const early = loader.load('a')
    const late = loader.load('a', 'after')
    answers[1]?.('new')
    expect(await Promise.all([early, late, loader.load('a')])).toEqual(['new', 'new', 'new'])
  })
})
