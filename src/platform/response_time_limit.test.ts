import { afterEach, expect, it, vi } from 'vitest'
import { ResponseTimeLimit } from './response_time_limit'

afterEach(() => void vi.useRealTimers())

it('doesn’t take a storage for silent because the phone has suspended the app', async () => {
  vi.useFakeTimers()
  const limit = new ResponseTimeLimit({ usualMs: 5000, afterSilenceMs: 300 })
  let respond = (_: string) => {}
  const received = limit.wait(new Promise<string>(resolve => (respond = resolve)))
  // When the app continues, its timers run before the response arrives.
  vi.advanceTimersByTime(60_000)
  await Promise.resolve()
  respond('text')
  expect(await received).toEqual({ result: 'text' })

  const silent = limit.wait(new Promise(() => {}))
  await vi.advanceTimersByTimeAsync(5000)
  expect(await silent).toBeUndefined()
  expect(limit.isSilent).toBe(true)
})
