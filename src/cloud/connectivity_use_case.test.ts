import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ConnectivityUseCase } from './connectivity_use_case'

const isUp = new BehaviorSubject(true)
const ping = vi.fn<() => Promise<boolean>>()

beforeEach(() => {
  vi.useFakeTimers()
  isUp.next(true)
  ping.mockReset().mockRejectedValue(new Error('no answer'))
})
afterEach(() => void vi.useRealTimers())

it('comes back online only when the internet has answered', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping })
  connectivity.markOffline()
  await vi.advanceTimersByTimeAsync(20_000)
  expect([ping.mock.calls.length, connectivity.isOnline]).toEqual([3, false])
  ping.mockResolvedValue(true)
  await vi.advanceTimersByTimeAsync(30_000)
  expect([ping.mock.calls.length, connectivity.isOnline]).toEqual([4, true])
})

it('does not ping while the phone has no network at all', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping })
  isUp.next(false)
  const onFailure = vi.fn()
  await connectivity.execute(async () => {}, onFailure)
  expect(onFailure).toHaveBeenCalledWith('noConnection')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(ping).not.toHaveBeenCalled()
  ping.mockResolvedValue(true)
  isUp.next(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(connectivity.isOnline).toBe(true)
})
