/*
 * Pins the wording of formatted dates, times and ranges by controlling the clock, the time zone
 * and the user's region. The hooks fake `Date` and reset the region around each test. `phoneIsAt`
 * then sets the zone and the moment, so tests whose label depends on today call it before they
 * format anything.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AppConfig } from '../kernel/app_config'
import { parseCameraLocal } from './camera_time'
import {
  formatCaptureDateTime,
  formatDate,
  formatDateWithMonthName,
  formatEpochMilliseconds,
  formatRange,
  galleryDateLabel,
} from './date_formats'

const phoneZone = process.env.TZ

beforeEach(() => {
  // Only `Date` is faked; timers such as `setTimeout` stay real.
  vi.useFakeTimers({ toFake: ['Date'] })
  AppConfig.userRegion = 'us'
})

afterEach(() => {
  vi.useRealTimers()
  AppConfig.userRegion = 'us'
  // Assigning undefined to an environment variable would store the string "undefined", so a zone
  // that wasn't set has to be deleted.
  if (phoneZone === undefined) delete process.env.TZ
  else process.env.TZ = phoneZone
})

function phoneIsAt(zone: string, moment: string): void {
  process.env.TZ = zone
  vi.setSystemTime(moment)
}

/**
 * The end is the last millisecond of its day, because `formatRange` says "Last 7 days" only if the
 * end's hour is 23.
 */
const range = (start: string, end: string) =>
  formatRange(Temporal.PlainDateTime.from(`${start}T00:00:00`), Temporal.PlainDateTime.from(`${end}T23:59:59.999`))

describe('a range', () => {
  it.each([
    // On the evening of 10 June in Chicago, the date in UTC is already the 11th. Early on the 10th in Berlin, it's
    // still the 9th.
    ['America/Chicago', '2024-06-10T20:30:00-05:00'],
    ['Europe/Berlin', '2024-06-10T00:30:00+02:00'],
    ['Pacific/Auckland', '2024-06-10T08:00:00+12:00'],
  ])('is named relative to the phone’s date in %s', (zone, moment) => {
    phoneIsAt(zone, moment)
    expect(range('2024-06-10', '2024-06-10')).toBe('Today')
    expect(range('2024-06-09', '2024-06-09')).toBe('Yesterday')
    expect(range('2024-06-11', '2024-06-11')).toBe('06/11/2024')
    expect(range('2024-06-08', '2024-06-08')).toBe('06/08/2024')
    expect(range('2024-06-04', '2024-06-10')).toBe('Last 7 days')
    // Seven days as well, but they end yesterday and start seven days before today instead of six,
    // so the dates are shown.
    expect(range('2024-06-03', '2024-06-09')).toBe('06/03/2024-06/09/2024')
  })

  // Month names need a start on day 1 and an end on a month's last day. February 2024 spans 28
  // full days, within 27 to 31, and November to January spans 91, within 80 to 92. May 10 isn't
  // the end of its month, so that range shows dates.
  it.each([
    ['2024-05-01', '2024-05-31', 'May 2024'],
    ['2024-02-01', '2024-02-29', 'February 2024'],
    ['2024-05-02', '2024-05-31', '05/02/2024-05/31/2024'],
    ['2023-11-01', '2024-01-31', 'November 2023-January 2024'],
    ['2023-11-05', '2024-01-28', '11/05/2023-01/28/2024'],
    ['2024-04-01', '2024-05-10', '04/01/2024-05/10/2024'],
    ['2024-06-09', '2024-06-10', '06/09/2024-06/10/2024'],
  ])('from %s to %s is formatted as %s', (start, end, label) => {
    phoneIsAt('America/Chicago', '2024-06-10T20:30:00-05:00')
    expect(range(start, end)).toBe(label)
  })
})

it.each([
  ['2024-06-08T10:30', '2024-06-08T10:34', '06/08/2024'],
  ['2024-06-09T23:58', '2024-06-10T00:03', '06/09/2024-06/10/2024'],
])('formats the days of photos taken from %s to %s as %s', (start, end, label) => {
  phoneIsAt('America/Chicago', '2024-06-10T20:30:00-05:00')
  expect(formatRange(Temporal.PlainDateTime.from(start), Temporal.PlainDateTime.from(end))).toBe(label)
})

it('labels photos as “Today” by the phone’s date', () => {
  phoneIsAt('America/Chicago', '2024-06-10T20:30:00-05:00')
  const label = (text: string) => galleryDateLabel(parseCameraLocal(text))
  expect(label('2024-06-10T19:00:00-05:00')).toBe('Today')
  expect(label('2024-06-09T23:59:00-05:00')).toBe('09 June')
  expect(label('2023-06-10T19:00:00-05:00')).toBe('10 June 2023')
})

it('uses the format of the user’s region', () => {
  process.env.TZ = 'Europe/Berlin'
  // Months count from 0 here: this is 31 May, 22:04:05 UTC, which is already 00:04:05 on 1 June in
  // Berlin.
  const moment = Date.UTC(2024, 4, 31, 22, 4, 5)
  const all = () => [
    formatDate({ year: 2024, month: 3, day: 4 }),
    formatDateWithMonthName({ year: 2024, month: 3, day: 4 }),
    formatEpochMilliseconds(moment),
  ]
  expect(all()).toEqual(['03/04/2024', 'Mar\u00a04,\u00a02024', '2024-06-01 00:04:05'])
  AppConfig.userRegion = 'eu'
  expect(all()).toEqual(['04/03/2024', '4\u00a0Mar\u00a02024', '01-06-2024 00:04:05'])
})

// `hour % 12 || 12` turns both 0 and 12 into 12, and 15 into 3.
it.each([
  ['00:05', '12:05 am'],
  ['11:59', '11:59 am'],
  ['12:00', '12:00 pm'],
  ['15:04', '03:04 pm'],
])('formats %s as %s on a phone with a 12-hour clock', (time, short) => {
  const wall = parseCameraLocal(`2024-05-31T${time}:00-05:00`)
  // The clock is passed explicitly, since the default depends on the language of the machine.
  expect(formatCaptureDateTime(wall, false)).toBe(`05/31/2024 ${time}`)
  expect(formatCaptureDateTime(wall, true)).toBe(`05/31/2024 ${short}`)
})
