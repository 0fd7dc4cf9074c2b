import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { KeyedLoader } from './keyed_loader'
import { Poller } from './poller'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

describe('Poller', () => {
  it('never asks while an answer is under way, survives a failed one, and ends when told', async () => {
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

  it('drops an answer that comes after its end', async () => {
    let signal: AbortSignal | undefined
    const poller = new Poller(1000, async given => {
      signal = given
      await new Promise(resolve => setTimeout(resolve, 500))
      return 'again'
    })
    poller.start('now')
    poller.dispose()
    await vi.advanceTimersByTimeAsync(5000)
    expect(signal?.aborted).toBe(true)
    expect(vi.getTimerCount()).toBe(0)
  })
})

describe('KeyedLoader', () => {
  it('asks once for all who wait, and again only when someone insists', async () => {
    const fetch = vi.fn(async (key: string) => `${key}${fetch.mock.calls.length}`)
    const loader = new KeyedLoader(fetch)
    expect(await Promise.all([loader.load('a'), loader.load('a', { again: true }), loader.load('b')])).toEqual([
      'a1',
      'a1',
      'b2',
    ])
    expect(await loader.load('a')).toBe('a1')
    expect(await loader.load('a', { again: true })).toBe('a3')
  })
})
