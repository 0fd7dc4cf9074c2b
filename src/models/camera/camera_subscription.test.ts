/*
 * Checks when live view counts as ending, by parsing small server records and passing them to
 * `isLiveViewEnding`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppCameraSubscriptionModel, isLiveViewEnding } from './camera_subscription'

// The result depends on today's date. From January 2, February 2 is 31 days away, just within the
// limit of 31, while May 2 is 120.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 0, 2, 20) }))
afterEach(() => void vi.useRealTimers())

it.each([
  ['continues', {}, false],
  ['lost live view', { liveViewSubscriptionEnabled: false }, true],
  ['pauses this month', { endDate: Date.UTC(2027, 1, 2) }, true],
  ['is annual and pauses in May', { endDate: Date.UTC(2027, 4, 2) }, false],
])('live view ends with the current month if the plan %s: %j, %s', (_, more, isEnding) => {
  const subscription = { liveViewSupported: true, liveViewSubscriptionEnabled: true, ...more }
  expect(isLiveViewEnding(AppCameraSubscriptionModel.parse(subscription))).toBe(isEnding)
})
