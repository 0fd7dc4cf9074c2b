/*
 * Runs the tracker on fake timers against hand-driven subjects for the app state and the user
 * folder, so that one test covers a stretch without a user, a sign-in in the middle of a stretch,
 * and two background states in a row.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import type { Folder } from '../../storage/folder'
import { AppLifeCycleTracker } from './app_life_cycle_tracker'

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('document', {})
  // The 24px font size is what makes the report expect `$is_large_text_enabled: true`.
  vi.stubGlobal('getComputedStyle', () => ({ fontSize: '24px' }))
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('reports how long each signed-in user had the app in the foreground, in whole seconds', async () => {
  const state = new BehaviorSubject<AppLifeCycleState>('resumed')
  const updateUserProperties = vi.fn(async () => {})
  const folder = new BehaviorSubject<Folder | undefined>(undefined)
  const tokens = { getStoredUserId: async () => (folder.value ? 7 : undefined) }
  new AppLifeCycleTracker({ state }, tokens, { updateUserProperties }, { current: folder })
  const changeState = async (next: AppLifeCycleState, afterMs = 0) => {
    await vi.advanceTimersByTimeAsync(afterMs)
    state.next(next)
    // Advancing by zero lets the tracker's awaited lookup of the user id finish before the next
    // expectation.
    await vi.advanceTimersByTimeAsync(0)
  }
  await changeState('paused')
  expect(updateUserProperties).not.toHaveBeenCalled()
  await changeState('resumed')
  await vi.advanceTimersByTimeAsync(60_000)
  // The sign-in restarts the count, so the 60 seconds before it are missing from the expected 95.
  folder.next({} as Folder)
  await changeState('paused', 95_900)
  // `paused` has already ended the stretch, so `detached` must not report it again.
  await changeState('detached')
  expect(updateUserProperties).toHaveBeenCalledOnce()
  expect(updateUserProperties).toHaveBeenCalledWith(
    expect.objectContaining({ $last_app_session_length: 95, $is_large_text_enabled: true }),
  )
})
