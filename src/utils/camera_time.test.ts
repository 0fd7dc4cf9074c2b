/*
 * Runs the conversions between server text, epoch milliseconds and local time under several phone
 * time zones, set through `process.env.TZ`. Parsed times must give the same result in each zone,
 * while times made from bare milliseconds must follow the zone. The variable is shared by the
 * whole process, so it is restored after each test.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { formatIso8601, fromIso8601, fromMillisecondsSinceEpoch, localDateTime, parseCameraLocal } from './camera_time'

const phoneZone = process.env.TZ

afterEach(() => {
  // Assigning undefined would store the string "undefined", so an unset variable has to be
  // deleted.
  if (phoneZone === undefined) delete process.env.TZ
  else process.env.TZ = phoneZone
})

describe.each(['UTC', 'America/Chicago', 'Europe/Berlin', 'Asia/Kathmandu'])('on a phone in %s', zone => {
  // With "+05:45", 10:30 becomes 04:45 UTC, and digits after the milliseconds are dropped.
  // "-00:30" shows that the sign counts even when the hours are zero.
  it.each([
    ['2024-05-01T10:30:00-05:00', '2024-05-01T15:30:00.000Z', '2024-05-01T10:30:00.000-05:00'],
    ['2024-05-01T10:30:00.1234567+05:45', '2024-05-01T04:45:00.123Z', '2024-05-01T10:30:00.123+05:45'],
    ['2024-05-01T10:30:00-00:30', '2024-05-01T11:00:00.000Z', '2024-05-01T10:30:00.000-00:30'],
    ['2024-05-01T10:30:00Z', '2024-05-01T10:30:00.000Z', '2024-05-01T10:30:00.000+00:00'],
    ['2024-05-01T10:30:00', '2024-05-01T10:30:00.000Z', '2024-05-01T10:30:00.000+00:00'],
  ])('parses the moment, the local time and the offset of %s', (text, moment, written) => {
    process.env.TZ = zone
    const time = fromIso8601(text)
    expect(new Date(time.epochMs).toISOString()).toBe(moment)
    expect(localDateTime(time)).toMatchObject({ year: 2024, month: 5, day: 1, hour: 10, minute: 30 })
    expect(formatIso8601(time)).toBe(written)
    expect(fromIso8601(written)).toEqual(time)
  })
})

it('rejects invalid times', () => {
  // Month 13 matches the pattern and fails only in `Date.parse`; the others already fail the
  // pattern.
  for (const text of ['', 'yesterday', '2024-05-01', '2024-13-01T10:30:00Z', '2024-05-01T10:30:00-05', '10:30:00Z'])
    expect(() => fromIso8601(text), text).toThrow(RangeError)
})

it('uses the phone’s UTC offset at that moment, not the current one', () => {
  process.env.TZ = 'America/Chicago'
  expect(formatIso8601(fromMillisecondsSinceEpoch(Date.UTC(2024, 0, 15, 12)))).toBe('2024-01-15T06:00:00.000-06:00')
  expect(formatIso8601(fromMillisecondsSinceEpoch(Date.UTC(2024, 6, 15, 12)))).toBe('2024-07-15T07:00:00.000-05:00')
})

it('returns local times that can be used in calendar arithmetic', () => {
  // In UTC this is already March 1, 04:15.
  const wall = Temporal.PlainDateTime.from(parseCameraLocal('2024-02-29T23:15:00-05:00'))
  expect(wall.add({ days: 1 }).toString()).toBe('2024-03-01T23:15:00')
})
