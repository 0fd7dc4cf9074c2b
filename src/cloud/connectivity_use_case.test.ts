/*
 * Drives the use case with a mocked ping, network flag and app state, and moves fake time forward
 * to see when it goes offline and comes back. Each test creates its own instance, but the two
 * subjects and the ping mock are shared, so the network and the ping are set back before each
 * test. The mock ignores the abort signal it is given, so the timeout of a ping plays no role
 * here.
 */
import { BehaviorSubject, skip } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../platform/life_cycle'
import { ConnectivityUseCase } from './connectivity_use_case'

const isUp = new BehaviorSubject(true)
const state = new BehaviorSubject<AppLifeCycleState>('resumed')
const ping = vi.fn<() => Promise<void>>()

beforeEach(() => {
  vi.useFakeTimers()
  isUp.next(true)
  // Pings fail unless a test says otherwise. The reset also clears the recorded calls, which some
  // tests count.
  ping.mockReset().mockRejectedValue(new Error('no answer'))
})
afterEach(() => void vi.useRealTimers())

it('is online again only after a successful ping', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  connectivity.markOffline()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connectivity.isOnline).toBe(false)
  ping.mockResolvedValue()
  // After 20 seconds the pauses have only grown to about two seconds, so a ping falls within these
  // three.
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
  // The pauses start at one second and grow by 5% each time, which adds up to a minute after about
  // 28 pings.
  expect(ping.mock.calls.length).toBeGreaterThan(20)
  await vi.advanceTimersByTimeAsync(59 * 60_000)
  // After some 70 pings, or ten minutes, the pause stays at 30 seconds. The other 50 minutes add
  // about 100 pings.
  expect(ping.mock.calls.length).toBeLessThan(250)
  connectivity.dispose()
})

it('notices at once that the connection is back when the user returns to the app after a long outage', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  connectivity.markOffline()
  state.next('paused')
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  ping.mockResolvedValue()
  state.next('resumed')
  // Returning to the app drops the pending pause of up to 30 seconds and pings at once. Advancing
  // by zero only lets the promises settle.
  await vi.advanceTimersByTimeAsync(0)
  expect([connectivity.isOnline, connectivity.lostRequests]).toEqual([true, true])
})

it('considers a silent connection lost only if no other request receives data', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  ping.mockResolvedValue()
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(10_000)
  // The answer to the ping also clears the three-second timer that would have taken the app
  // offline.
  expect(connectivity.isOnline).toBe(true)
  // Requests neither fail nor receive a response.
  ping.mockReturnValue(new Promise(() => {}))
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(2000)
  // A photo that is still loading receives data.
  connectivity.reportData()
  // The data came after two seconds, before that timer fired. Without it, the app would be offline
  // now, as in the last step.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(connectivity.isOnline).toBe(true)
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(connectivity.isOnline).toBe(false)
})

it('distinguishes a lost connection from a slow one, whose pending requests will still succeed', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  ping.mockImplementation(() => new Promise(resolve => setTimeout(resolve, 4000)))
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(3500)
  expect(connectivity.isOnline).toBe(false)
  await vi.advanceTimersByTimeAsync(1000)
  // The very first ping was answered, if late, so the requests aren't lost. Pings sent after it
  // resolve later, but their signal is aborted by then, so they change nothing.
  expect([connectivity.isOnline, connectivity.lostRequests]).toEqual([true, false])
  ping.mockReturnValue(new Promise(() => {}))
  connectivity.reportSlowResponse()
  await vi.advanceTimersByTimeAsync(5000)
  ping.mockResolvedValue()
  // The first ping never settles, so a later one brings the answer. Its count is above 0, which
  // marks older requests as lost.
  await vi.advanceTimersByTimeAsync(2000)
  expect([connectivity.isOnline, connectivity.lostRequests]).toEqual([true, true])
})

it('tries ever less often while only our server can’t be reached, and more often if it responds at times', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  ping.mockResolvedValue()
  let attempts = 0
  let server: 'down' | 'unsteady' | 'up' = 'down'
  // Simulates a caller that sends requests whenever the app goes online.
  connectivity.online.subscribe(isOnline => {
    if (!isOnline) return
    attempts++
    // Limits the relapses to three before the next failure adds one, so the pauses stop growing.
    if (server !== 'down') connectivity.reportServerResponse()
    // Failing within 15 seconds of a reconnect counts as a relapse, so the next pause is longer.
    if (server !== 'up') setTimeout(() => connectivity.markOffline(), 10)
  })
  const countAttempts = async (minutes: number) => {
    const before = attempts
    await vi.advanceTimersByTimeAsync(minutes * 60_000)
    return attempts - before
  }
  expect(await countAttempts(1)).toBeGreaterThan(4)
  await countAttempts(2)
  expect(await countAttempts(10)).toBeLessThan(15)
  server = 'unsteady'
  await countAttempts(2)
  // Pauses below 20 seconds allow about 30 attempts in ten minutes, while pauses of a minute allow
  // about ten.
  expect(await countAttempts(10)).toBeGreaterThan(25)
  server = 'up'
  await vi.advanceTimersByTimeAsync(20_000)
  expect(connectivity.isOnline).toBe(true)
  connectivity.dispose()
})

it('is online as soon as our server responds to a new request, but doesn’t reconnect all the time if others fail', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  let reconnects = 0
  connectivity.online.pipe(skip(1)).subscribe(isOnline => (reconnects += Number(isOnline)))
  connectivity.markOffline()
  connectivity.reportServerResponse()
  // The response may belong to a request from before the loss, so it doesn't end the offline
  // state.
  expect(connectivity.isOnline).toBe(false)
  connectivity.reportServerResponse({ wasSentOffline: true })
  expect([connectivity.isOnline, connectivity.lostRequests]).toEqual([true, true])

  ping.mockResolvedValue()
  for (let seconds = 0; seconds < 60; seconds++) {
    connectivity.markOffline()
    connectivity.reportServerResponse({ wasSentOffline: true })
    await vi.advanceTimersByTimeAsync(1000)
  }
  // Responses reconnect at most every 15 seconds. Other reconnects come from pings, which wait for
  // the relapse pauses.
  expect(reconnects).toBeLessThan(25)
  connectivity.dispose()
})

it('reports an outage only if the connection was lost for some time, not if requests keep breaking it', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  const reconnects: string[] = []
  connectivity.reconnects.subscribe(kind => reconnects.push(kind))
  ping.mockResolvedValue()
  for (let second = 0; second < 300; second++) {
    if (connectivity.isOnline) connectivity.markOffline()
    await vi.advanceTimersByTimeAsync(1000)
  }
  // A relapse pause can exceed ten seconds without counting as an outage, because the offline time
  // is measured anew from the first ping after it.
  expect(new Set(reconnects)).toEqual(new Set(['afterInterruption']))
  ping.mockRejectedValue(new Error('no answer'))
  // The current pause ends within a minute, so at least another minute of failed pings follows,
  // far more than the ten seconds of an outage.
  await vi.advanceTimersByTimeAsync(120_000)
  ping.mockResolvedValue()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(reconnects.at(-1)).toBe('afterOutage')
  connectivity.dispose()
})

it('sends no pings while the phone has no network', async () => {
  const connectivity = new ConnectivityUseCase({ isUp, ping }, { state })
  isUp.next(false)
  const onFailure = vi.fn()
  await connectivity.execute(async () => {}, onFailure)
  expect(onFailure).toHaveBeenCalledWith('noConnection')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(ping).not.toHaveBeenCalled()
  ping.mockResolvedValue()
  isUp.next(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(connectivity.isOnline).toBe(true)
})
