import { expect, it } from 'vitest'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { getDeviceActivationNotice, getDeviceStatusNotice, getLastSyncText } from './device_status_notices'

const device = (more: object) => {
  const working = { activationState: 'active', simState: 'activated', isPlanKnown: true, hasSubscription: true }
  return AppCameraModel.parse({ id: 'a', cloudId: 1, imei: '1', name: 'a', email: '', ...working, ...more })
}

it.each([
  ['active', 'activated', undefined],
  // A state that the server has introduced after this version of the app.
  ['active', 'unknown', undefined],
  ['onboarding', 'activation', 'Being set up'],
  ['onboarding', 'activated', 'Being set up'],
  ['idle', 'activated', 'Not in use yet'],
  // A failed setup mustn't look as if it were still in progress.
  ['onboarding', 'activationFailed', 'SIM didn’t activate'],
  ['timeoutOnboarding', 'deactivation', 'Setup didn’t finish'],
  ['active', 'deactivation', 'SIM is being deactivated'],
  ['active', 'deactivated', 'SIM isn’t active'],
])('describes a device in the state %s with its SIM in the state %s: %s', (activationState, simState, says) => {
  expect(getDeviceActivationNotice(device({ activationState, simState }))?.text).toBe(says)
})

it('names the most important problem of a plan', () => {
  const notice = (more: object) => getDeviceStatusNotice(device(more))?.text
  expect(notice({})).toBeUndefined()
  expect(notice({ hasSubscription: false })).toBe('No active plan')
  const paused = { hasSubscription: false, subscription: { subscriptionStatus: 'reactivation' } }
  expect(notice(paused)).toBe('Plan is paused')
  expect(notice({ isLimitReached: true })).toBe('Plan limit reached')
  const ending = { subscription: { endDate: 1_799_539_200 } }
  expect(notice(ending)).toMatch(/^Plan pauses on/)
  expect(notice({ ...ending, isLimitReached: true })).toBe('Plan limit reached')
  expect(notice({ isPlanKnown: false, hasSubscription: false })).toBeUndefined()
  // People who may control a shared device see why its buttons are missing, but not that a bill is unpaid.
  const shared = { isForeign: true, myAccessRights: 'fullRights' }
  expect(notice({ ...paused, ...shared })).toBe('Plan is paused')
  expect(notice({ ...shared, subscription: { subscriptionStatus: 'activeNotPaid' } })).toBeUndefined()
})

it('reports an empty battery, and a device without contact for days, as problems', () => {
  const now = Date.UTC(2026, 0, 20)
  const dayMs = 24 * 3_600_000
  const notice = (more: object) =>
    getDeviceStatusNotice(device({ statusIs: 'known', lastSyncTimestamp: now, ...more }), {}, now)
  const silent = { lastSyncTimestamp: now - 18 * dayMs }
  expect(notice(silent)).toEqual({ text: 'No contact for 18 days', tone: 'problem' })
  expect(notice({ lastSyncTimestamp: now - 2 * dayMs })).toBeUndefined()
  expect(notice({ lastSyncTimestamp: undefined })).toBeUndefined()
  expect(notice({ ...silent, batteryPercentage: 0 })?.text).toBe('Battery empty')
  expect(notice({ battery: 'level5' })?.text).toBe('Battery nearly empty')
  const pausing = { subscription: { endDate: 1_799_539_200 } }
  expect(notice({ ...pausing, battery: 'level5' })?.text).toMatch(/^Plan pauses on/)
  expect(notice({ ...pausing, batteryPercentage: 0 })?.text).toBe('Battery empty')
  expect(notice({ battery: 'level5', batteryPercentage: 0, externalBatteryLevel: 'bar3' })).toBeUndefined()
})

it('still reports problems during the first three days without a connection', () => {
  const now = Date.UTC(2026, 0, 20)
  const hourMs = 3_600_000
  const noticeAfter = (hours: number, silentHours: number, more: object = {}) => {
    const statusToldAt = now - hours * hourMs
    const lastSyncTimestamp = statusToldAt - silentHours * hourMs
    return getDeviceStatusNotice(device({ statusIs: 'known', statusToldAt, lastSyncTimestamp, ...more }), {}, now)?.text
  }
  expect(noticeAfter(71, 0, { battery: 'level5' })).toBe('Battery nearly empty')
  expect(noticeAfter(71, 18 * 24)).toBe('No contact for 18 days')
  // The phone had no connection, so nobody knows whether the camera has synced.
  expect(noticeAfter(71, 2 * 24)).toBeUndefined()
  expect(noticeAfter(72, 18 * 24, { battery: 'level5' })).toBeUndefined()
  // The time of the status is rounded up to a full hour.
  expect(noticeAfter(-1, 3 * 24)).toBeUndefined()
})

it('shows the time of the last sync, given in seconds or milliseconds', () => {
  const now = Date.UTC(2026, 0, 20)
  const hourMs = 3_600_000
  const text = (lastSyncTimestamp?: number, statusToldAt?: number) =>
    getLastSyncText({ lastSyncTimestamp, statusToldAt }, now)
  expect(text(now - 59_000)).toBe('Synced just now')
  expect(text((now - hourMs) / 1000)).toBe('Synced 1\u00a0hour\u00a0ago')
  expect(text(now - 18 * 24 * hourMs)).toBe('Synced 18\u00a0days\u00a0ago')
  expect(text(undefined)).toBe('Not synced yet')
  // January 1 of the year 1, which some servers use for "never".
  expect(text(-62_135_596_800_000)).toBe('Not synced yet')
  // The status is four days old, and the device may have synced since. So the text contains the age of the status.
  expect(text(now - 5 * 24 * hourMs, now - 4 * 24 * hourMs)).toBe('Not updated for 4\u00a0days')
  expect(text(now - hourMs, now - hourMs + 1)).toBe('Synced 1\u00a0hour\u00a0ago')
})
