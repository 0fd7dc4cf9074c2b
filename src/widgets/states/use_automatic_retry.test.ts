import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { createRetryPoller } from './use_automatic_retry'

const requestMs = 15_000
let online: BehaviorSubject<boolean>
let lifeCycle: BehaviorSubject<AppLifeCycleState>
/** The times of the retries, in seconds. */
let retriedAt: number[]
let stop: () => void

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  online = new BehaviorSubject(true)
  lifeCycle = new BehaviorSubject<AppLifeCycleState>('resumed')
  retriedAt = []
  const retry = async () => {
    retriedAt.push(Date.now() / 1000)
    await new Promise(resolve => setTimeout(resolve, requestMs))
  }
  const conditions = { connectivity: { online }, lifeCycle: { state: lifeCycle }, retryCount: { current: 0 } }
  const poller = createRetryPoller(retry, conditions)
  poller.start()
  stop = () => poller.dispose()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('repeats a failed load after growing pauses, and never while it’s running', async () => {
  await pass(100)
  expect(retriedAt).toEqual([5, 30, 65])
  stop()
  await pass(1000)
  expect(retriedAt).toHaveLength(3)
})

it.each([
  ['the phone is offline', () => online.next(false), () => online.next(true)],
  ['the app is in the background', () => lifeCycle.next('paused'), () => lifeCycle.next('resumed')],
])('retries as soon as possible if the pause has ended while %s', async (_, leave, comeBack) => {
  leave()
  await pass(60)
  expect(retriedAt).toEqual([])
  comeBack()
  await pass(0)
  expect(retriedAt).toEqual([60])
})

it('continues the pause while the connection or the user comes and goes', async () => {
  for (let second = 0; second < 40; second++) {
    const isBack = second % 2 === 1
    lifeCycle.next(isBack ? 'resumed' : 'paused')
    online.next(isBack)
    await pass(1)
  }
  expect(retriedAt).toEqual([5, 30])
})
