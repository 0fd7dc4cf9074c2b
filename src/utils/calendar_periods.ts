// Periods for charts, heat maps and calendars. They consist of calendar days, independent of time zones and daylight
// saving time; only "today" depends on the phone's clock.
//
//   const bounds = { first: cameraSince, last: getCurrentPhoneDate() }
//   const week = BoundedDateRange.forPeriod('week', tappedDay, bounds)   // selection in a calendar
//   week.start, week.end                                                 // both included
//   selectionLabel('week', week)                                         // chart_period_labels.ts: "May 6 - May 12"
//
// See also `CalendarPeriodPagination` (calendar_period_pagination.ts) for pagers, and `splitIntoPeriods`
// (chart_time_intervals.ts) for charts.

import { getCurrentPhoneDateTime } from './camera_time'
import type { TrackerType } from './tracker_and_calendar_periods'

export interface SelectableDateRange {
  readonly first: Temporal.PlainDate
  readonly last: Temporal.PlainDate
}

const monthsIn = { month: 1, quarter: 3 }

/** Date range of a period, including both ends. */
export class BoundedDateRange {
  constructor(
    readonly start: Temporal.PlainDate,
    readonly end: Temporal.PlainDate,
  ) {}

  /**
   * Returns the period that begins on `day`. Months and quarters begin on the first day of that month. `stepsBack`
   * moves the period back by days, weeks or months; quarters also move by months. A period that exceeds the bounds is
   * moved or shortened.
   */
  static forPeriod(
    type: TrackerType,
    day: Temporal.PlainDate,
    bounds: SelectableDateRange,
    stepsBack = 0,
  ): BoundedDateRange {
    if (type === 'month' || type === 'quarter') {
      const requested = getFirstDayOfMonth(day).subtract({ months: stepsBack })
      const start = getLaterOfTwoDates(requested, getFirstDayOfMonth(bounds.first))
      const end = start.add({ months: monthsIn[type] }).subtract({ days: 1 })
      return new BoundedDateRange(start, getEarlierOfTwoDates(end, lastOfMonth(bounds.last)))
    }
    if (type !== 'week') {
      const date = day.subtract({ days: stepsBack })
      return new BoundedDateRange(date, date)
    }
    const start = getLaterOfTwoDates(day.subtract({ weeks: stepsBack }), bounds.first)
    const end = start.add({ days: 6 })
    if (!isDateAfter(end, bounds.last)) return new BoundedDateRange(start, end)
    return new BoundedDateRange(getLaterOfTwoDates(bounds.last.subtract({ days: 6 }), bounds.first), bounds.last)
  }

  /** Midnight of the first day. */
  get startsAt(): Temporal.PlainDateTime {
    return this.start.toPlainDateTime()
  }

  /** The last millisecond of the last day. */
  get endsAt(): Temporal.PlainDateTime {
    return this.end.add({ days: 1 }).toPlainDateTime().subtract({ milliseconds: 1 })
  }

  get days(): number {
    return countDaysBetween(this.start, this.end) + 1
  }

  /** Identifies the range: two ranges with the same days have the same key. */
  get key(): string {
    return `${this.start}-${this.end}`
  }
}

export interface TimeRange {
  readonly start: Temporal.PlainDateTime
  readonly end: Temporal.PlainDateTime
}

/**
 * Returns the overlap of two ranges, or undefined if they don't overlap. If one range ends exactly when the other one
 * starts, the overlap is a single point in time.
 */
export function intersectDateRanges(a: TimeRange, b: TimeRange): TimeRange | undefined {
  const compare = Temporal.PlainDateTime.compare
  const start = compare(a.start, b.start) > 0 ? a.start : b.start
  const end = compare(a.end, b.end) < 0 ? a.end : b.end
  return compare(start, end) > 0 ? undefined : { start, end }
}

export function getCurrentPhoneDate(): Temporal.PlainDate {
  return Temporal.PlainDate.from(getCurrentPhoneDateTime())
}

/** Returns the Monday of the week. */
export function startOfWeek(day: Temporal.PlainDate): Temporal.PlainDate {
  return day.subtract({ days: day.dayOfWeek - 1 })
}

/**
 * Countries whose weeks don't begin on Monday, by the number of the first day. `Intl` also has this data, but is too
 * slow, and some browsers don't support it.
 */
const firstDays: Readonly<Record<number, string>> = {
  5: 'MV',
  6: 'AF BH DJ DZ EG IQ IR JO KW LY OM QA SD SY',
  7:
    'AG AS BD BR BS BT BW BZ CA CO DM DO ET GT GU HK HN ID IL IN IS JM JP KE KH KR LA MH MM MO MT MX MZ NI NP PA PE PH ' +
    'PK PR PT PY SA SG SV TH TT TW UM US VE VI WS YE ZA ZW',
}

/** First day of the week according to the phone's language: 1 is Monday, 7 is Sunday. */
export function getWeekdayThatStartsWeek(): number {
  const language = new Intl.Locale(navigator.language)
  const region = language.region ?? language.maximize().region ?? ''
  const found = Object.entries(firstDays).find(([, regions]) => regions.split(' ').includes(region))
  return found ? Number(found[0]) : 1
}

export function getDatesInSameWeek(
  day: Temporal.PlainDate,
  firstDay = getWeekdayThatStartsWeek(),
): readonly Temporal.PlainDate[] {
  const start = day.subtract({ days: (day.dayOfWeek - firstDay + 7) % 7 })
  return Array.from({ length: 7 }, (_, days) => start.add({ days }))
}

export function getFirstDayOfMonth(day: Temporal.PlainDate): Temporal.PlainDate {
  return day.with({ day: 1 })
}

function lastOfMonth(day: Temporal.PlainDate): Temporal.PlainDate {
  return day.with({ day: day.daysInMonth })
}

/** Returns the number of days between two dates, which is negative if `to` is before `from`. */
export function countDaysBetween(from: Temporal.PlainDate, to: Temporal.PlainDate): number {
  return from.until(to, { largestUnit: 'days' }).days
}

export function countMonthsBetween(from: Temporal.PlainDate, to: Temporal.PlainDate): number {
  return (to.year - from.year) * 12 + to.month - from.month
}

export function isDateAfter(a: Temporal.PlainDate, b: Temporal.PlainDate): boolean {
  return Temporal.PlainDate.compare(a, b) > 0
}

export function getLaterOfTwoDates(a: Temporal.PlainDate, b: Temporal.PlainDate): Temporal.PlainDate {
  return isDateAfter(a, b) ? a : b
}

export function getEarlierOfTwoDates(a: Temporal.PlainDate, b: Temporal.PlainDate): Temporal.PlainDate {
  return isDateAfter(a, b) ? b : a
}
