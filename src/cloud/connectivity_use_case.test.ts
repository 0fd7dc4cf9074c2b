import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../platform/life_cycle'
import { ConnectivityUseCase } from './connectivity_use_case'

const isUp = new BehaviorSubject(true)
const state = new BehaviorSubject<AppLifeCycleState>('resumed')
const ping = vi.fn<() => Promise<boolean>>()

beforeEach(() => {
  vi.useFakeTimers()
  isUp.next(true)
  ping.mockReset().mockRejectedValue(new Error('no answer'))
})
afterEach(() => void vi.useRealTimers())

it('is online again only after a successful ping', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  connectivity.markOffline()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connectivity.isOnline).toBe(false)
  ping.mockResolvedValue(true)
  await vi.advanceTimersByTimeAsync(3000)
  expect(connectivity.isOnline).toBe(true)
  const pings = ping.mock.calls.length
  await vi.advanceTimersByTimeAsync(30_000)
  expect(ping).toHaveBeenCalledTimes(pings)
})

it('sends ever fewer pings during a long outage', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  connectivity.markOffline()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(ping.mock.calls.length).toBeGreaterThan(20)
  await vi.advanceTimersByTimeAsync(59 * 60_000)
  expect(ping.mock.calls.length).toBeLessThan(250)
  connectivity.dispose()
})

it('notices at once that the connection is back when the user returns to the app after a long outage', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  connectivity.markOffline()
  state.next('paused')
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  ping.mockResolvedValue(true)
  state.next('resumed')
  await vi.advanceTimersByTimeAsync(0)
  expect([connectivity.isOnline, connectivity.lostRequests]).toEqual([true, true])
})

it('considers a silent connection lost only if no other request receives data', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  ping.mockResolvedValue(true)
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(connectivity.isOnline).toBe(true)
  // Requests neither fail nor receive a response.
  ping.mockReturnValue(new Promise(() => {}))
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(2000)
  // A photo that is still loading receives data.
  connectivity.reportData()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(connectivity.isOnline).toBe(true)
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(connectivity.isOnline).toBe(false)
})

it('distinguishes a lost connection from a slow one, whose pending requests will still succeed', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  ping.mockImplementation(() => new Promise(resolve => setTimeout(() => resolve(true), 4000)))
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(3500)
  expect(connectivity.isOnline).toBe(false)
  await vi.advanceTimersByTimeAsync(1000)
  expect([connectivity.isOnline, connectivity.lostRequests]).toEqual([true, false])
  ping.mockReturnValue(new Promise(() => {}))
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(5000)
  ping.mockResolvedValue(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect([connectivity.isOnline, connectivity.lostRequests]).toEqual([true, true])
})

it('doesn’t switch back and forth quickly while the server fails, but is soon online afterwards', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  ping.mockResolvedValue(true)
  const seen: boolean[] = []
  let isServerFailing = true
  // Simulates a caller that sends a request whenever the app goes online.
  connectivity.online.subscribe(isOnline => {
    seen.push(isOnline)
    if (isOnline) setTimeout(() => isServerFailing && connectivity.markOffline(), 10)
  })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(seen.length).toBeLessThan(20)
  isServerFailing = false
  await vi.advanceTimersByTimeAsync(15_001)
  expect(connectivity.isOnline).toBe(true)
})

it('sends no pings while the phone has no network', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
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
