/*
 * Round-trips durations and times of day through their text forms, then checks the fallbacks for
 * input that can't be parsed, and finally the first instant of days around clock changes.
 */
import { expect, it } from 'vitest'
import { formatIso8601, getStartOfDayInTimeZone } from './camera_time'
import {
  decimalInputFilter,
  formatDelay,
  formatMinutesSeconds,
  parseMinutesSeconds,
  parseTimeOfDay,
  serializeTimeOfDay,
} from './setting_value_formats'

it('parses the texts that it has formatted', () => {
  for (const seconds of [0, 45, 75, 3599, 3600, 7505]) {
    expect(parseMinutesSeconds(formatMinutesSeconds(seconds))).toBe(seconds)
  }
  // There is no hour part, so 7505 s is 125 * 60 + 5. Negative durations are clamped to 0.
  expect([formatMinutesSeconds(7505), formatMinutesSeconds(-3)]).toEqual(['125:05', '00:00'])
  expect([75, 5, 120, 0].map(formatDelay)).toEqual(['1 min 15 s', '5 s', '2 min', '0 s'])
  expect(serializeTimeOfDay(parseTimeOfDay('9:05'))).toBe('09:05')
  expect(parseTimeOfDay('x:30')).toEqual({ hour: 0, minute: 30 })
  // Without a colon there is no second number, so parsing throws instead of falling back to 0.
  expect(() => parseTimeOfDay('0930')).toThrow('0930')
})

// A lone sign is accepted because the digits are optional; otherwise a negative number couldn't be
// typed.
it.each([
  ['', '1 234,5', '1234.5'],
  ['12', '12a', '12'],
  ['1.2', '1.2.3', '1.2'],
  ['1', '-', '-'],
  ['1', '', ''],
])('in a field with "%s" changes the input "%s" to "%s"', (previous, typed, expected) => {
  expect(decimalInputFilter(previous, typed)).toBe(expected)
})

it.each([
  ['America/Chicago', '2024-03-10T00:00:00.000-06:00'],
  ['America/Chicago', '2024-03-11T00:00:00.000-05:00'],
  // Midnight doesn't exist on the day when the clocks go forward at midnight.
  ['America/Santiago', '2024-09-08T01:00:00.000-03:00'],
])('returns the start of a day in %s: %s', (zone, expected) => {
  expect(formatIso8601(getStartOfDayInTimeZone(zone, Temporal.PlainDate.from(expected.slice(0, 10))))).toBe(expected)
})
