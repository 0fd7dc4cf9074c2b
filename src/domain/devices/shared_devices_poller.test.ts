import { BehaviorSubject, Subject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import type { CamerasUseCase } from './cameras_use_case'
import { SharedDevicesPoller } from './shared_devices_poller'

let lifeCycle: BehaviorSubject<AppLifeCycleState>
let received: Subject<void>
let leave: () => void
const loadingMs = 40_000
const lastDetails = new BehaviorSubject<CamerasUseCase['lastDetails']['value']>('complete')
let nextDetails: 'complete' | 'lost'
const useCase = { loadRecords: async () => 'same', detailsLoaded: Promise.resolve(), lastDetails }
const connectivity = { isOnline: true }
const outdate = vi.fn()
const reload = vi.fn(async () => {
  lastDetails.next('loading')
  useCase.detailsLoaded = new Promise(resolve => setTimeout(resolve, loadingMs))
  void useCase.detailsLoaded.then(() => lastDetails.next(nextDetails))
})

beforeEach(() => {
  vi.useFakeTimers()
  reload.mockClear()
  outdate.mockClear()
  useCase.detailsLoaded = Promise.resolve()
  lastDetails.next('complete')
  nextDetails = 'complete'
  connectivity.isOnline = true
  lifeCycle = new BehaviorSubject<AppLifeCycleState>('resumed')
  received = new Subject()
  const poller = new SharedDevicesPoller({
    useCase,
    cameras: { request: { reload, load: reload, outdate } },
    invites: { load: async () => {} },
    connectivity,
    lifeCycle: { state: lifeCycle },
    channel: { addHandler: () => () => {} },
    push: { received },
  } as never)
  leave = poller.watch(300_000)
})
afterEach(() => {
  leave()
  vi.useRealTimers()
})

it('reloads the devices after notifications, but never aborts a reload that isn’t finished', async () => {
  for (let photo = 0; photo < 4; photo++) {
    received.next()
    await vi.advanceTimersByTimeAsync(15_000)
  }
  expect(reload).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(loadingMs)
  expect(reload).toHaveBeenCalledTimes(3)
  await vi.advanceTimersByTimeAsync(loadingMs)
  lifeCycle.next('paused')
  received.next()
  expect(reload).toHaveBeenCalledTimes(3)
})

it.each([
  ['reloads after a notification once the details that are already loading have arrived', () => {}, 1],
  ['doesn’t reload anymore if the user leaves meanwhile', () => leave(), 0],
])('%s', async (_, act, reloads) => {
  useCase.detailsLoaded = new Promise(resolve => setTimeout(resolve, loadingMs))
  received.next()
  await vi.advanceTimersByTimeAsync(loadingMs - 1)
  expect(reload).not.toHaveBeenCalled()
  act()
  await vi.advanceTimersByTimeAsync(1)
  expect(reload).toHaveBeenCalledTimes(reloads)
})

it('reloads the details of the devices before they are outdated while a page stays open', async () => {
  await vi.advanceTimersByTimeAsync(2 * 3_600_000)
  expect(reload).toHaveBeenCalledTimes(4)
})

it.each([
  ['once', 'complete', 1],
  ['less and less often, if some are lost each time', 'lost', 5],
] as const)('soon reloads details that the connection has lost: %s', async (_, next, mostReloads) => {
  nextDetails = next
  lastDetails.next('lost')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(reload).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(29 * 60_000)
  expect(reload.mock.calls.length).toBeLessThanOrEqual(mostReloads)
})

it('doesn’t reload lost details while a page that was just opened is already loading them', async () => {
  lastDetails.next('lost')
  await vi.advanceTimersByTimeAsync(1000)
  lastDetails.next('loading')
  await vi.advanceTimersByTimeAsync(loadingMs)
  expect(reload).not.toHaveBeenCalled()
})

it('leaves lost details to the reload after a reconnect if the phone is offline', async () => {
  connectivity.isOnline = false
  lastDetails.next('lost')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(reload).not.toHaveBeenCalled()
  expect(outdate).toHaveBeenCalledOnce()
})
