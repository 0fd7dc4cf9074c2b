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
  expect(connectivity.isOnline).toBe(false)
  ping.mockResolvedValue(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(connectivity.isOnline).toBe(true)
  const pings = ping.mock.calls.length
  await vi.advanceTimersByTimeAsync(30_000)
  expect(ping).toHaveBeenCalledTimes(pings)
})

it('holds a silent line for dead only when nothing else answers either', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping })
  ping.mockResolvedValue(true)
  connectivity.suspect()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(connectivity.isOnline).toBe(true)
  // Nothing is refused and nothing comes.
  ping.mockReturnValue(new Promise(() => {}))
  connectivity.suspect()
  await vi.advanceTimersByTimeAsync(2000)
  // But a photo that is under way.
  connectivity.heard()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(connectivity.isOnline).toBe(true)
  connectivity.suspect()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(connectivity.isOnline).toBe(false)
})

it('knows a line that was dead from a slow one, on which all that was asked is still to come', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping })
  ping.mockImplementation(() => new Promise(resolve => setTimeout(() => resolve(true), 4000)))
  connectivity.suspect()
  await vi.advanceTimersByTimeAsync(3500)
  expect(connectivity.isOnline).toBe(false)
  await vi.advanceTimersByTimeAsync(1000)
  expect([connectivity.isOnline, connectivity.wasDead]).toEqual([true, false])
  ping.mockReturnValue(new Promise(() => {}))
  connectivity.suspect()
  await vi.advanceTimersByTimeAsync(5000)
  ping.mockResolvedValue(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect([connectivity.isOnline, connectivity.wasDead]).toEqual([true, true])
})

it('does not flicker when the internet answers, but not the cloud', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping })
  ping.mockResolvedValue(true)
  const seen: boolean[] = []
  // Whoever comes back online asks again, in vain.
  connectivity.online.subscribe(isOnline => {
    seen.push(isOnline)
    if (isOnline) setTimeout(() => connectivity.markOffline(), 10)
  })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(seen.length).toBeLessThan(20)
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
