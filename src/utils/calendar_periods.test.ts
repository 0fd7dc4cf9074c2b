/*
 * Checks the calendar code behind the charts, from single periods through pages of periods to the
 * intervals within a chart and their labels. Most expectations are compact strings: a range's key
 * is its first and last day, both inclusive, while an interval is written as its start and its
 * exclusive end. Most dates are fixed, so only the tests of today's date set the clock. Time zone,
 * clock and region are global state, which the hooks restore so that the order of the tests
 * doesn't matter.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AppConfig } from '../kernel/app_config'
import { CalendarPeriodPagination } from './calendar_period_pagination'
import {
  BoundedDateRange,
  getCurrentPhoneDate,
  getWeekdayThatStartsWeek,
  intersectDateRanges,
} from './calendar_periods'
import {
  formatCalendarPeriodCompactly,
  formatCalendarPeriodWithYear,
  getThreeMonthChartAxisLabels,
  intervalOverviewLabel,
  periodLabel,
  selectionLabel,
  trackerAxisLabel,
} from './chart_period_labels'
import { findIntervalIndexForLocalTime, splitIntoPeriods } from './chart_time_intervals'
import type { TrackerType } from './tracker_and_calendar_periods'

const day = (text: string) => Temporal.PlainDate.from(text)
const time = (text: string) => Temporal.PlainDateTime.from(text)
/**
 * Read before any test changes it, so that the hook below can put it back.
 */
const phoneZone = process.env.TZ

beforeEach(() => {
  // Fakes only `Date`, which `vi.setSystemTime` can then set. Timers such as `setTimeout` stay
  // real.
  vi.useFakeTimers({ toFake: ['Date'] })
})

afterEach(() => {
  vi.useRealTimers()
  AppConfig.userRegion = 'us'
  // Assigning undefined to an environment variable would store the text "undefined", so a zone
  // that wasn't set has to be deleted.
  if (phoneZone === undefined) delete process.env.TZ
  else process.env.TZ = phoneZone
})

describe('a period', () => {
  const range = (type: TrackerType, anchor: string, back: number, first: string, last: string) =>
    BoundedDateRange.forPeriod(type, day(anchor), { first: day(first), last: day(last) }, back).key

  // Weeks keep 7 days where the data allows it: two weeks before 8 May is 24 April, but data
  // begins on 26 April, so the page moves to 26 April - 2 May. Months stay whole even if data
  // begins on the 20th. Quarters go back by one month per page, not three, and end with the month
  // of the last day. Single days aren't limited by the first day: 99 days before 12 March is 4
  // December.
  it.each<[TrackerType, string, number, string, string, string]>([
    ['day', '2024-03-12', 3, '2024-01-01', '2024-03-12', '2024-03-09-2024-03-09'],
    ['day24h', '2024-03-12', 99, '2024-03-01', '2024-03-12', '2023-12-04-2023-12-04'],
    ['week', '2024-05-14', 0, '2024-01-01', '2024-05-14', '2024-05-08-2024-05-14'],
    ['week', '2024-05-14', 0, '2024-05-10', '2024-05-14', '2024-05-10-2024-05-14'],
    ['week', '2024-05-08', 2, '2024-04-26', '2024-05-14', '2024-04-26-2024-05-02'],
    ['month', '2024-05-31', 3, '2024-01-01', '2024-05-31', '2024-02-01-2024-02-29'],
    ['month', '2024-05-31', 3, '2024-04-20', '2024-05-31', '2024-04-01-2024-04-30'],
    ['quarter', '2024-05-05', 0, '2024-01-01', '2024-05-15', '2024-05-01-2024-05-31'],
    ['quarter', '2024-03-01', 1, '2023-06-01', '2024-05-15', '2024-02-01-2024-04-30'],
  ])('of type %s from %s, %i back, between %s and %s, is %s', (type, anchor, back, first, last, expected) => {
    expect(range(type, anchor, back, first, last)).toBe(expected)
  })

  it('ends with its last millisecond, also when daylight saving time begins', () => {
    const { startsAt, endsAt } = BoundedDateRange.forPeriod('day', day('2024-03-10'), {
      first: day('2024-01-01'),
      last: day('2024-03-12'),
    })
    const moment = (at: Temporal.PlainDateTime) => at.toZonedDateTime('America/Chicago').epochMilliseconds
    expect(`${startsAt} ${endsAt}`).toBe('2024-03-10T00:00:00 2024-03-10T23:59:59.999')
    // Clocks skip an hour in Chicago on this day. One millisecond after the end is the next
    // midnight, so the day has 23 hours.
    expect(moment(endsAt) + 1 - moment(startsAt)).toBe(23 * 3_600_000)
  })

  it('intersects with another range, even if they only share one moment', () => {
    const may = (from: number, to: number) => ({ start: time(`2024-05-0${from}`), end: time(`2024-05-0${to}`) })
    expect(intersectDateRanges(may(1, 6), may(4, 9))).toEqual(may(4, 6))
    // Both ends count here, so ranges that only touch give a range of zero length instead of
    // undefined.
    expect(intersectDateRanges(may(1, 5), may(5, 9))).toEqual(may(5, 5))
    expect(intersectDateRanges(may(1, 4), may(5, 9))).toBeUndefined()
  })
})

describe('today', () => {
  // Each moment falls on another date in UTC than on the phone. Three are within a day of a clock
  // change. In Kathmandu, 5:45 ahead of UTC, 18:20 is already 00:05 of the next day.
  it.each([
    ['America/Chicago', '2024-03-11T04:30:00Z', '2024-03-10'],
    ['Europe/Berlin', '2024-03-30T23:30:00Z', '2024-03-31'],
    ['Pacific/Auckland', '2024-04-06T12:30:00Z', '2024-04-07'],
    ['Asia/Kathmandu', '2024-05-01T18:20:00Z', '2024-05-02'],
  ])('is the phone’s date in %s', (zone, moment, expected) => {
    process.env.TZ = zone
    vi.setSystemTime(moment)
    expect(getCurrentPhoneDate().toString()).toBe(expected)
    const latest = CalendarPeriodPagination.latest('week', day('2020-01-01'))
    expect([latest.range(0).end.toString(), latest.range(0).days, latest.range(1).days]).toEqual([expected, 7, 7])
  })
})

describe('pages', () => {
  const today = day('2024-06-14')
  // Keys of all pages, newest first, since page 0 is the latest period.
  const keys = (pages: CalendarPeriodPagination) =>
    Array.from({ length: pages.lastPage + 1 }, (_, page) => pages.range(page).key)

  // The oldest week moves forward to the first day with data, so it can overlap the next one: with
  // data since 4 June, page 1 is 4 - 10 June and page 0 is 8 - 14 June. A first day after today is
  // replaced by today, which leaves one page with one day.
  it.each<[TrackerType, string, string[]]>([
    ['day', '2024-06-12', ['2024-06-14-2024-06-14', '2024-06-13-2024-06-13', '2024-06-12-2024-06-12']],
    ['week', '2024-06-12', ['2024-06-12-2024-06-14']],
    ['week', '2024-06-04', ['2024-06-08-2024-06-14', '2024-06-04-2024-06-10']],
    ['month', '2024-05-30', ['2024-06-01-2024-06-30', '2024-05-01-2024-05-31']],
    ['quarter', '2024-05-30', ['2024-05-01-2024-06-30']],
    ['quarter', '2024-03-30', ['2024-04-01-2024-06-30', '2024-03-01-2024-05-31']],
    ['week', '2024-07-01', ['2024-06-14-2024-06-14']],
  ])('of a %s go back to %s', (type, first, expected) => {
    expect(keys(CalendarPeriodPagination.latest(type, day(first), today))).toEqual(expected)
  })

  it('start with the selected day, and can be found by date', () => {
    // 28 May is 17 days before today, which is 2 whole weeks. The anchor is therefore 11 June, and
    // page 2 begins exactly on the selected day.
    const weeks = CalendarPeriodPagination.around(day('2024-05-28'), 'week', day('2024-05-01'), today)
    expect(weeks.pageOf(day('2024-05-28'))).toBe(2)
    expect(weeks.range(2).key).toBe('2024-05-28-2024-06-03')
    const days = CalendarPeriodPagination.around(day('2024-05-28'), 'day', day('2024-05-01'), today)
    expect(days.range(days.pageOf(day('2024-05-28'))).key).toBe('2024-05-28-2024-05-28')
    const quarters = CalendarPeriodPagination.around(day('2024-02-01'), 'quarter', day('2024-01-20'), today)
    expect(quarters.range(quarters.pageOf(day('2024-02-01'))).key).toBe('2024-02-01-2024-04-30')
    // Days outside the pages are limited to the nearest one: 2023 gives the oldest page, and
    // today, two months after the anchor of 1 April, gives page 0.
    expect(quarters.pageOf(day('2023-02-01'))).toBe(quarters.lastPage)
    expect(quarters.pageOf(today)).toBe(0)
  })

  it('of weeks are realigned at the first and the last page, without losing a day', () => {
    const first = day('2024-05-27')
    // The anchor is 12 June, one week after the selected day. Page 0 would run past today, so it
    // moves back to 8 June and shares 8 - 11 June with page 1.
    const picked = CalendarPeriodPagination.around(day('2024-06-05'), 'week', first, today)
    expect(keys(picked)).toEqual([
      '2024-06-08-2024-06-14',
      '2024-06-05-2024-06-11',
      '2024-05-29-2024-06-04',
      '2024-05-27-2024-06-02',
    ])
    // Page 1 touches neither end of the data, so the same instance is returned.
    expect(picked.alignedTo(1)).toBe(picked)
    // Page 0 ends today, so the anchor becomes 8 June. The other weeks follow it, and only the
    // oldest still overlaps its neighbour.
    expect(keys(picked.alignedTo(0))).toEqual([
      '2024-06-08-2024-06-14',
      '2024-06-01-2024-06-07',
      '2024-05-27-2024-06-02',
    ])

    // Aligning to the last page would move the anchor to 4 June plus 2 weeks, 18 June, which is
    // after today. Pages 0 and 1 would then both show 8 - 14 June, so the weeks stay as they are
    // and all keys differ.
    const short = CalendarPeriodPagination.around(day('2024-06-05'), 'week', day('2024-06-04'), today)
    expect(new Set(keys(short.alignedTo(short.lastPage))).size).toBe(short.lastPage + 1)
  })
})

describe('a chart', () => {
  // Writes each interval as start and end, without the time where it is midnight.
  const texts = (...split: Parameters<typeof splitIntoPeriods>) =>
    splitIntoPeriods(...split).map(({ start, end }) => `${start} ${end}`.replaceAll('T00:00:00', ''))

  it('has a point or a bar for each interval of its period', () => {
    const count = (...split: Parameters<typeof splitIntoPeriods>) => splitIntoPeriods(...split).length
    const newYear = day('2023-01-01')
    // 288 intervals in 24 hours are 5 minutes each.
    expect(count('day', newYear, 'rws', { coarse: true })).toBe(288)
    expect(count('day24h', newYear, 'camera')).toBe(24)
    expect(count('week', newYear, 'rws')).toBe(168)
    expect(count('week', newYear, 'feeder')).toBe(7)
    expect(texts('week', newYear, 'rws')[167]).toBe('2023-01-07T23:00:00 2023-01-08')
    // The option adds one interval before the period and one after it.
    expect(texts('week', newYear, 'camera', { additionalPeriod: true }).at(0)).toBe('2022-12-31 2023-01-01')
    expect(texts('week', newYear, 'camera', { additionalPeriod: true }).at(-1)).toBe('2023-01-08 2023-01-09')
    expect(count('quarter', newYear, 'feeder')).toBe(90)
    expect(texts('month', day('2024-02-01'), 'camera', { coarse: true }).at(-1)).toBe('2024-02-29 2024-03-01')
    // Bars of several days don't cross months: the eighth begins on 29 November and stops at 1
    // December.
    expect(texts('quarter', day('2024-11-01'), 'camera')[7]).toBe('2024-11-29 2024-12-01')
    expect(count('quarter', day('2024-11-01'), 'camera')).toBe(24)
    expect(texts('quarter', day('2024-02-01'), 'camera', { coarse: true }).slice(0, 2)).toEqual([
      '2024-02-01 2024-02-15',
      '2024-02-15 2024-03-01',
    ])
    // These weeks run from Monday to Monday, so the first begins before 1 May and the last ends
    // after 31 July.
    const weeks = texts('quarter', day('2024-05-01'), 'rws')
    expect([weeks[0], weeks.at(-1)]).toEqual(['2024-04-29 2024-05-06', '2024-07-29 2024-08-05'])
  })

  it('finds the interval of a moment to the millisecond', () => {
    const hours = splitIntoPeriods('day', day('2024-03-10'), 'camera')
    // An interval includes its start but not its end: midnight belongs to the first hour, and the
    // next midnight to none.
    const found = ['2024-03-09T23:59:59.999', '2024-03-10', '2024-03-10T02:59:59.999', '2024-03-10T03:00', '2024-03-11']
    expect(found.map(each => findIntervalIndexForLocalTime(hours, time(each)))).toEqual([-1, 0, 2, 3, -1])
  })

  it.each<[string, TrackerType, boolean, string]>([
    ['2024-04-30T00:00', 'day', false, '12A'],
    ['2024-04-30T12:00', 'day', false, '12P'],
    ['2024-04-30T13:00', 'day', false, ''],
    ['2024-04-30T21:00', 'day24h', false, '21'],
    ['2024-04-30T03:00', 'day', true, ''],
    ['2024-04-30T03:25', 'day', true, '3'],
    ['2024-04-30T12:00', 'week', true, 'Tue'],
    ['2024-04-30', 'month', false, '30'],
    ['2024-04-29', 'month', false, ''],
    ['2023-02-13', 'quarter', false, '14'],
  ])('labels %s in a %s (weather station: %s)', (start, type, isRws, expected) => {
    expect(trackerAxisLabel(time(start), type, { isRws })).toBe(expected)
  })

  it('labels each month once', () => {
    // Keys are indexes of weeks. A label belongs to the week that contains the 1st or the 15th:
    // week 4 is 27 May - 2 June, so it gets "Jun".
    const labels = getThreeMonthChartAxisLabels(splitIntoPeriods('quarter', day('2024-05-01'), 'rws'))
    expect([...labels]).toEqual([
      [0, 'May'],
      [2, '15'],
      [4, 'Jun'],
      [6, '15'],
      [9, 'Jul'],
      [11, '15'],
    ])
  })
})

it('formats periods and intervals', () => {
  // Passed to the formatters, so that "Today" and "Yesterday" don't depend on the clock.
  const today = day('2024-10-14')
  const bounds = { first: day('2015-01-01'), last: today }
  const range = (type: TrackerType, start: string) => BoundedDateRange.forPeriod(type, day(start), bounds)
  const title = (type: TrackerType, start: string) => formatCalendarPeriodWithYear(type, range(type, start), today)
  expect(title('day', '2024-10-13')).toBe('Yesterday')
  expect(title('day', '2024-05-06')).toBe('Mon 06 May 2024')
  expect(title('week', '2024-05-06')).toBe('06 May 2024 - 12 May 2024')
  expect(title('quarter', '2023-09-01')).toBe('September 2023 - Nov 2023')
  expect(title('quarter', '2023-11-01')).toBe('November 2023 - January 2024')
  expect(selectionLabel('day', range('day', '2024-05-06'))).toBe('Mon, May 6')
  expect(selectionLabel('quarter', range('quarter', '2024-05-06'))).toBe('May - July')
  const heading = (type: TrackerType, start: string) => formatCalendarPeriodCompactly(type, range(type, start), today)
  expect(heading('day', '2024-10-14')).toBe('Today')
  expect(heading('day', '2024-05-06')).toBe('Mon, May 06')
  expect(heading('week', '2023-12-25')).toBe('Dec 25 2023 - Dec 31 2023')
  expect(heading('quarter', '2023-12-01')).toBe('December 2023 - Feb 2024')

  // The end is exclusive, so a week that ends at midnight on 15 January is labelled up to the
  // 14th. Labels with hours show the end itself.
  const week = { start: time('2024-01-08'), end: time('2024-01-15') }
  const evening = { start: time('2024-01-08T21:00'), end: time('2024-01-09T00:00') }
  expect(periodLabel(week, 'month')).toBe('Jan 8 - 14')
  expect(periodLabel(evening, 'day')).toBe('9PM - 12AM')
  expect(periodLabel(evening, 'day24h')).toBe('21 - 0')
  expect(intervalOverviewLabel(week, 'quarter')).toBe('1/8 - 1/14')
  AppConfig.userRegion = 'eu'
  expect(intervalOverviewLabel(week, 'quarter')).toBe('8/1 - 14/1')
})

// Days are numbered as in ISO 8601, from 1 for Monday to 7 for Sunday, so 6 is Saturday.
it.each([
  ['en-US', 7],
  ['es', 1],
  ['de-AT', 1],
  ['ar-EG', 6],
])('returns the first day of the week for the language %s', (language, day) => {
  vi.stubGlobal('navigator', { language })
  expect(getWeekdayThatStartsWeek()).toBe(day)
})
