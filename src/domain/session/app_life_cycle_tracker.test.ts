import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { AppLifeCycleTracker } from './app_life_cycle_tracker'

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('document', {})
  vi.stubGlobal('getComputedStyle', () => ({ fontSize: '24px' }))
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('reports the length of each foreground session in whole seconds, only for signed-in users', async () => {
  const state = new BehaviorSubject<AppLifeCycleState>('resumed')
  const updateUserProperties = vi.fn(async () => {})
  let userId: number | undefined
  new AppLifeCycleTracker({ state }, { getStoredUserId: async () => userId }, { updateUserProperties })
  const changeState = async (next: AppLifeCycleState, afterMs = 0) => {
    await vi.advanceTimersByTimeAsync(afterMs)
    state.next(next)
    await vi.advanceTimersByTimeAsync(0)
  }
  await changeState('paused')
  expect(updateUserProperties).not.toHaveBeenCalled()
  userId = 7
  await changeState('resumed')
  await changeState('paused', 95_900)
  await changeState('detached')
  expect(updateUserProperties).toHaveBeenCalledOnce()
  expect(updateUserProperties).toHaveBeenCalledWith(
    expect.objectContaining({ $last_app_session_length: 95, $is_large_text_enabled: true }),
  )
})
