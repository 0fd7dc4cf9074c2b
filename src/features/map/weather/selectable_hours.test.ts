import { expect, it } from 'vitest'
import { getSelectableWeatherHours } from './selectable_hours'

it.each([
  ['2024-06-10T00:30[America/Chicago]', 120, '2024-06-10T00:00'],
  ['2024-06-10T23:10[America/Chicago]', 97, '2024-06-10T23:00'],
  // One of these days has 25 hours.
  ['2024-11-01T12:10[America/Chicago]', 109, '2024-11-01T12:00'],
  ['2024-06-10T10:10[Asia/Kolkata]', 110, '2024-06-10T10:00'],
])('offers the hours from %s to the end of the fifth day: %d', (now, count, first) => {
  const here = Temporal.ZonedDateTime.from(now)
  const hours = getSelectableWeatherHours(here)
  expect(hours).toHaveLength(count)
  const wall = Temporal.Instant.fromEpochMilliseconds(hours[0] ?? 0).toZonedDateTimeISO(here.timeZoneId)
  expect(wall.toPlainDateTime().toString({ smallestUnit: 'minute' })).toBe(first)
})
