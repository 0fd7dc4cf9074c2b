import { expect, it } from 'vitest'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { hopperLevel, lastSyncText, noticeOf, storageLevel } from './device_condition'

it.each([
  [0, 'FULL', 'full'],
  [1, '99%', 'usual'],
  [100, '0%', 'usual'],
  [undefined, '0%', 'unknown'],
])('shows a storage with %s percent free as %s', (free, value, state) => {
  expect(storageLevel(free)).toEqual({ value, state })
})

it.each([
  [0, '5%'],
  [5, '5%'],
  [6, '10%'],
  [60, '60%'],
  [81, '100%'],
  [undefined, undefined],
])('shows a feed level of %s as %s', (level, text) => expect(hopperLevel(level)).toBe(text))

it('names the first thing that keeps a device from working', () => {
  const working = { activationState: 'active', simState: 'activated', isPlanKnown: true, hasSubscription: true }
  const notice = (more: object) =>
    noticeOf(AppCameraModel.parse({ id: 'a', cloudId: 1, imei: '1', name: 'a', email: '', ...working, ...more }))?.text
  expect(notice({})).toBeUndefined()
  expect(notice({ activationState: 'onboarding', simState: 'activation' })).toBe('Still being set up')
  // Nobody should wait for a setup that has failed.
  expect(notice({ activationState: 'onboarding', simState: 'activationFailed' })).toBe('SIM didn’t activate')
  expect(notice({ activationState: 'timeoutOnboarding' })).toBe('Setup didn’t finish')
  expect(notice({ simState: 'deactivated', hasSubscription: false })).toBe('SIM is switched off')
  expect(notice({ hasSubscription: false })).toBe('No active plan')
  expect(notice({ isLimitReached: true })).toBe('Photo limit reached')
  expect(notice({ isPlanKnown: false, hasSubscription: false })).toBeUndefined()
  // Nobody tells the plan of somebody else's device.
  expect(notice({ hasSubscription: false, isForeign: true, myAccessRights: 'fullRights' })).toBeUndefined()
})

it('tells when a device was last heard of, whether the cloud counts in seconds or milliseconds', () => {
  const now = Date.UTC(2026, 0, 20)
  expect(lastSyncText(now - 59_000, now)).toBe('Synced just now')
  expect(lastSyncText((now - 3_600_000) / 1000, now)).toBe('Synced 1 hour ago')
  expect(lastSyncText(now - 18 * 86_400_000, now)).toBe('Synced 18 days ago')
  expect(lastSyncText(undefined, now)).toBe('Not synced yet')
  // The first moment of the year 1, by which some clouds mean "never".
  expect(lastSyncText(-62_135_596_800_000, now)).toBe('Not synced yet')
})
