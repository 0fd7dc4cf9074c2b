import { phoneWallClock } from './camera_time'

// Charts, heat maps and calendars show one period at a time. A period is reckoned in calendar days, which no time zone
// and no change of the clocks can shift; only "today" asks the phone's clock.
//
//   const bounds = { first: cameraSince, last: phoneToday() }
//   const week = BoundedDateRange.forPeriod('week', tappedDay, bounds)   // what a tap in a calendar chooses
//   week.start, week.end                                                 // both days belong to it
//   selectionLabel('week', week)                                         // period_labels.ts: "May 6 - May 12"
//
// A pager that goes back in time holds `PeriodPages` (period_pages.ts); a chart cuts its period with
// `splitIntoPeriods` (intervals.ts).

export type CalendarType = 'day' | 'week' | 'month' | 'quarter'

/** `day24h` is a day whose hours are read from 0 to 23. */
export type TrackerType = CalendarType | 'day24h'

/** A calendar doesn't know how a day's hours are read. */
export const calendarTypeOf = (type: TrackerType): CalendarType => (type === 'day24h' ? 'day' : type)

/** Whether a period is one day, however its hours are read. */
export const isOfDay = (type: TrackerType): boolean => calendarTypeOf(type) === 'day'

/** The days for which there can be anything to show. */
export interface DayBounds {
  readonly first: Temporal.PlainDate
  readonly last: Temporal.PlainDate
}

const monthsIn = { month: 1, quarter: 3 }

/** The days of one period, from the first to the last. */
export class BoundedDateRange {
  constructor(
    readonly start: Temporal.PlainDate,
    readonly end: Temporal.PlainDate,
  ) {}

  /**
   * The period that begins with a day or, for months, holds it; or the one so many steps before. Three months step by
   * one. A week that would reach past a bound is moved, months are cut.
   */
  static forPeriod(type: TrackerType, day: Temporal.PlainDate, bounds: DayBounds, stepsBack = 0): BoundedDateRange {
    if (type === 'month' || type === 'quarter') {
      const wanted = firstOfMonth(day).subtract({ months: stepsBack })
      const start = latest(wanted, firstOfMonth(bounds.first))
      const end = start.add({ months: monthsIn[type] }).subtract({ days: 1 })
      return new BoundedDateRange(start, earliest(end, lastOfMonth(bounds.last)))
    }
    if (type !== 'week') {
      const only = day.subtract({ days: stepsBack })
      return new BoundedDateRange(only, only)
    }
    const start = latest(day.subtract({ weeks: stepsBack }), bounds.first)
    const end = start.add({ days: 6 })
    if (!isAfter(end, bounds.last)) return new BoundedDateRange(start, end)
    return new BoundedDateRange(latest(bounds.last.subtract({ days: 6 }), bounds.first), bounds.last)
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
    return daysBetween(this.start, this.end) + 1
  }

  /** The same for the same days, and for no others. */
  get key(): string {
    return `${this.start}-${this.end}`
  }
}

/** A stretch of some clock's time. Where it is cut out of a longer one, its end is the start of the next. */
export interface TimeRange {
  readonly start: Temporal.PlainDateTime
  readonly end: Temporal.PlainDateTime
}

/** What two ranges share, if only a moment. */
export function intersectDateRanges(a: TimeRange, b: TimeRange): TimeRange | undefined {
  const compare = Temporal.PlainDateTime.compare
  const start = compare(a.start, b.start) > 0 ? a.start : b.start
  const end = compare(a.end, b.end) < 0 ? a.end : b.end
  return compare(start, end) > 0 ? undefined : { start, end }
}

/** The day that the phone's clock shows. */
export function phoneToday(): Temporal.PlainDate {
  return Temporal.PlainDate.from(phoneWallClock())
}

/** The Monday of a day's week. */
export function startOfWeek(day: Temporal.PlainDate): Temporal.PlainDate {
  return day.subtract({ days: day.dayOfWeek - 1 })
}

/** Countries whose weeks don't begin on Monday. Browsers that know them take long to tell. */
const firstDays: Readonly<Record<number, string>> = {
  5: 'MV',
  6: 'AF BH DJ DZ EG IQ IR JO KW LY OM QA SD SY',
  7:
    'AG AS BD BR BS BT BW BZ CA CO DM DO ET GT GU HK HN ID IL IN IS JM JP KE KH KR LA MH MM MO MT MX MZ NI NP PA PE PH ' +
    'PK PR PT PY SA SG SV TH TT TW UM US VE VI WS YE ZA ZW',
}

/** Which day a week begins with where the phone's language is spoken: 1 is Monday, 7 is Sunday. */
export function firstDayOfWeek(): number {
  const language = new Intl.Locale(navigator.language)
  const region = language.region ?? language.maximize().region ?? ''
  const found = Object.entries(firstDays).find(([, regions]) => regions.split(' ').includes(region))
  return found ? Number(found[0]) : 1
}

/** The seven days of a calendar's row that a day stands in. */
export function weekOf(day: Temporal.PlainDate, firstDay = firstDayOfWeek()): readonly Temporal.PlainDate[] {
  const start = day.subtract({ days: (day.dayOfWeek - firstDay + 7) % 7 })
  return Array.from({ length: 7 }, (_, days) => start.add({ days }))
}

export function firstOfMonth(day: Temporal.PlainDate): Temporal.PlainDate {
  return day.with({ day: 1 })
}

function lastOfMonth(day: Temporal.PlainDate): Temporal.PlainDate {
  return day.with({ day: day.daysInMonth })
}

/** Below 0 when the second day is the earlier one. */
export function daysBetween(from: Temporal.PlainDate, to: Temporal.PlainDate): number {
  return from.until(to, { largestUnit: 'days' }).days
}

export function monthsBetween(from: Temporal.PlainDate, to: Temporal.PlainDate): number {
  return (to.year - from.year) * 12 + to.month - from.month
}

export function isAfter(a: Temporal.PlainDate, b: Temporal.PlainDate): boolean {
  return Temporal.PlainDate.compare(a, b) > 0
}

export function latest(a: Temporal.PlainDate, b: Temporal.PlainDate): Temporal.PlainDate {
  return isAfter(a, b) ? a : b
}

export function earliest(a: Temporal.PlainDate, b: Temporal.PlainDate): Temporal.PlainDate {
  return isAfter(a, b) ? b : a
}
