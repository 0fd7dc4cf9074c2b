/*
 * Checks that temperatures sampled every quarter hour stay within one fixed range per day, and
 * that sun times depend on the local day rather than on the hour asked for.
 */
import { expect, it } from 'vitest'
import { dayMs, hourMs } from './clock'
import { skyAt, sunAndMoonAt } from './sky'

it('keeps the temperature within the range of its day', () => {
  // 06:00 UTC is midnight in Chicago in winter. With another start, each 24-hour loop would
  // straddle two local days, whose ranges differ.
  const firstMidnight = Date.UTC(2026, 11, 28, 6)
  for (let midnight = firstMidnight; midnight < firstMidnight + 14 * dayMs; midnight += dayMs) {
    const { highest, lowest } = skyAt(midnight, 'America/Chicago')
    for (let at = midnight; at < midnight + dayMs; at += hourMs / 4) {
      const sky = skyAt(at, 'America/Chicago')
      expect(sky).toMatchObject({ highest, lowest })
      expect(sky.temperature).toBeLessThanOrEqual(highest)
      expect(sky.temperature).toBeGreaterThanOrEqual(lowest)
    }
  }
})

it('returns the real sunrise and sunset of a place, at any hour of the day', () => {
  const austin = { lat: 30.27, lon: -97.74, zone: 'America/Chicago' }
  // At 23:30 in this zone, it is already December 31 in UTC.
  for (const hour of ['00:30', '12:00', '23:30']) {
    const { sunrise, sunset } = sunAndMoonAt(Date.parse(`2026-12-30T${hour}-06:00`), austin)
    expect(sunrise).toMatch(/^2026-12-30T07:2/)
    expect(sunset).toMatch(/^2026-12-30T17:4/)
  }
})
