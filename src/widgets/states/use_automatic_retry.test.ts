import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { retryWithPauses } from './use_automatic_retry'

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
  const retries = retryWithPauses(retry, conditions)
  stop = () => retries.unsubscribe()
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
  ['the phone is offline', () => online.next(false), () => online.next(true), 5],
  ['the app is in the background', () => lifeCycle.next('paused'), () => lifeCycle.next('resumed'), 10],
])('retries as soon as possible if the pause has ended while %s', async (_, leave, comeBack, nextPause) => {
  leave()
  await pass(60)
  expect(retriedAt).toEqual([])
  comeBack()
  await pass(0)
  expect(retriedAt).toEqual([60])
  await pass(requestMs / 1000 + nextPause)
  expect(retriedAt).toEqual([60, 75 + nextPause])
})

it('continues the pause while the user leaves the app again and again', async () => {
  for (let second = 0; second < 40; second++) {
    lifeCycle.next(second % 2 ? 'resumed' : 'paused')
    await pass(1)
  }
  expect(retriedAt).toEqual([5, 30])
})

it('retries at once when the connection is restored, without making the next pause longer', async () => {
  for (const isOnline of [false, true]) online.next(isOnline)
  await pass(requestMs / 1000 + 5)
  expect(retriedAt).toEqual([0, 20])
})
