/*
 * Checks when a low minutes warning is due, how showing one silences it, and what brings it back.
 * The use case runs with its real record parsing on top of a small in-memory store.
 */
import { expect, it } from 'vitest'
import type { JsonObject, KeyValueStore } from '../../storage/key_value_store'
import { LiveViewLowMinutesUseCase } from './live_view_minutes'

function setUp(stored: Record<string, JsonObject> = {}) {
  const records = new Map(Object.entries(stored))
  const store = {
    get: async (_box: string, key: string) => records.get(key),
    // `Map.set` returns the map, which is truthy, so the promise resolves to true like a
    // successful write.
    put: async (_box: string, key: string, record: JsonObject) => records.set(key, record) && true,
  }
  return new LiveViewLowMinutesUseCase(store as unknown as KeyValueStore)
}

it.each([
  [601, undefined],
  [600, 'tenMinutes'],
  [301, 'tenMinutes'],
  [300, 'fiveMinutes'],
  [0, 'fiveMinutes'],
])('%i seconds left: %s', async (seconds, warning) => {
  expect(await setUp().dueWarning('1', 'after', seconds)).toBe(warning)
})

it('shows a warning once before and once after a live view, until there are more minutes', async () => {
  const minutes = setUp()
  await minutes.markShown('1', 'tenMinutes', 'after', 450)
  expect(await minutes.dueWarning('1', 'after', 440)).toBeUndefined()
  expect(await minutes.dueWarning('1', 'before', 440)).toBe('tenMinutes')
  expect(await minutes.dueWarning('2', 'after', 440)).toBe('tenMinutes')
  // 440 is not above the 450 stored with the warning, so the flag stays. 9000 is, so it is
  // cleared.
  await minutes.checkAndReset('1', 440)
  expect(await minutes.dueWarning('1', 'after', 440)).toBeUndefined()
  await minutes.checkAndReset('1', 9000)
  expect(await minutes.dueWarning('1', 'after', 440)).toBe('tenMinutes')
})

it('treats a stored flag as unset unless it’s exactly true', async () => {
  // The string 'true' isn't a boolean and falls back to false.
  const minutes = setUp({ 1: { cameraId: '1', fiveMinutesDialogShowedBefore: 'true', secondsRemaining: 200 } })
  expect(await minutes.dueWarning('1', 'before', 200)).toBe('fiveMinutes')
})
