/*
 * Checks when a hopper alert is due, when it is repeated and when a refill clears it. All cases
 * share one feeder in Chicago and one program that feeds on Wednesdays at 8 am, and pass in the
 * current time, so the results don't depend on the real clock.
 */
import { expect, it } from 'vitest'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { FeederProgramModel } from '../../../models/feeders/feeder_program'
import {
  createLowHopperAlertId,
  findLowHopperAlertToShow,
  type LowHopperAlertHistory,
  removeAlertsOfRefilledFeeders,
} from './level_alerts'

const feeder = AppCameraModel.parse({
  id: '527_9',
  model: 527,
  cloudId: 9,
  imei: '1',
  name: 'Oak Flat',
  email: '',
  timezone: 'America/Chicago',
  lastSyncTimestamp: Date.parse('2024-05-15T10:00:00Z'),
})
const slot = { id: 'a', hours: 8, minutes: 0, duration: 8, speed: 'mid', days: ['wednesday'], isEnabled: true } as const
/**
 * The program applies to the feeder because feederId equals its cloudId, 9.
 */
const program: FeederProgramModel = {
  id: 1,
  name: 'Morning',
  timeSlots: [{ ...slot, sunPosition: undefined }],
  feeders: [{ feederId: 9, foreignUserId: undefined, color: '', isActive: true }],
}
const wednesdayNoon = Date.parse('2024-05-15T17:00:00Z')
const dayMs = 86_400_000
const alertAt = (now: number, shown: LowHopperAlertHistory = {}, of = feeder) =>
  findLowHopperAlertToShow(of, ['lowFeedLevel'], [program], shown, now)
/**
 * Builds the history as it is after the alert was shown at the given time.
 */
const shownAt = (now: number) => {
  const alert = alertAt(now)
  if (!alert) throw new Error('nothing to show')
  return { [createLowHopperAlertId(feeder.id, 'lowFeedLevel')]: alert.timestamp }
}

it('alerts only after a program has fed this week, in the feeder’s time zone', () => {
  // The program feeds at 8 am in Chicago: 13:00 UTC.
  expect(alertAt(Date.parse('2024-05-15T12:59:00Z'))).toBeUndefined()
  expect(alertAt(Date.parse('2024-05-15T13:01:00Z'))).toMatchObject({ event: 'lowFeedLevel' })
  // A new week begins at midnight in Chicago, not in UTC.
  expect(alertAt(Date.parse('2024-05-20T03:00:00Z'))).toBeDefined()
  // It is 1 am on Monday in Chicago, and this week's only feeding is still two days away.
  expect(alertAt(Date.parse('2024-05-20T06:00:00Z'))).toBeUndefined()
  // The low level comes first in the list, yet the empty hopper wins.
  expect(
    findLowHopperAlertToShow(feeder, ['lowFeedLevel', 'emptyFeedLevel'], [program], {}, wednesdayNoon)?.event,
  ).toBe('emptyFeedLevel')
})

it('repeats an alert only after a new sync or feeding, and not on the same day', () => {
  const shown = shownAt(wednesdayNoon)
  const synced = (at: number) => ({ ...feeder, lastSyncTimestamp: at })
  // The sync is newer, but the day is the same.
  expect(alertAt(wednesdayNoon, shown, synced(wednesdayNoon))).toBeUndefined()
  // The next day, but without a newer sync or feeding.
  expect(alertAt(wednesdayNoon + dayMs, shown)).toBeUndefined()
  expect(alertAt(wednesdayNoon + dayMs, shown, synced(wednesdayNoon + dayMs))).toBeDefined()
  // A week later, Wednesday's new feeding is enough without a sync.
  expect(alertAt(wednesdayNoon + 7 * dayMs, shown)).toBeDefined()
})

it('clears the shown alerts of a feeder that has been refilled', () => {
  const shown = shownAt(wednesdayNoon)
  // A level of 20 still counts as low, 21 as refilled. If nothing is removed, the same object must
  // come back, as the caller compares identity to decide whether to store it.
  expect(removeAlertsOfRefilledFeeders(shown, [{ ...feeder, feedLevel: 20 }])).toBe(shown)
  expect(removeAlertsOfRefilledFeeders(shown, [{ ...feeder, feedLevel: 21 }])).toEqual({})
  // The server may still report the low feed level from before the refill. No alert is due then.
  expect(alertAt(wednesdayNoon, {}, { ...feeder, feedLevel: 100 })).toBeUndefined()
})
