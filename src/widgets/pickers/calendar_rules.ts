import { twoDigits } from '../../utils/date_formats'
import {
  BoundedDateRange,
  type CalendarType,
  type DayBounds,
  firstOfMonth,
  getEarlierDate,
  getLaterDate,
  isAfter,
  startOfWeek,
} from '../../utils/periods'

export const showsDays = (type: CalendarType): boolean => type === 'day' || type === 'week'

export function clampDate(date: Temporal.PlainDate, { first, last }: DayBounds): Temporal.PlainDate {
  return getLaterDate(getEarlierDate(date, last), first)
}

/**
 * Returns the date that a tap on a day or month selects. Periods longer than a day are identified by their first day.
 * Near the end of the calendar, a period starts earlier than usual, so that it still has its full length. With
 * `extendToWeekEnd`, a week may extend to the Sunday after the last date.
 */
export function getPeriodStartForTappedDate(
  type: CalendarType,
  bounds: DayBounds,
  tapped: Temporal.PlainDate,
  extendToWeekEnd = false,
): Temporal.PlainDate {
  if (type === 'quarter') {
    const lastStart = firstOfMonth(bounds.last).subtract({ months: 2 })
    return getLaterDate(getEarlierDate(firstOfMonth(tapped), lastStart), firstOfMonth(bounds.first))
  }
  if (type !== 'week') return tapped
  const monday = startOfWeek(tapped)
  const isInLastWeek = isAfter(tapped.add({ days: 6 }), bounds.last) && monday.equals(startOfWeek(bounds.last))
  if (extendToWeekEnd && isInLastWeek) return getLaterDate(monday, bounds.first)
  return BoundedDateRange.forPeriod('week', tapped, bounds).start
}

export function selectedRange(type: CalendarType, bounds: DayBounds, selected: Temporal.PlainDate): BoundedDateRange {
  return BoundedDateRange.forPeriod(type, getPeriodStartForTappedDate(type, bounds, selected), bounds)
}

/**
 * A day or a month of the calendar, as "2024-05-31"; a month as its first day. These strings can be compared like dates, and
 * are created fast enough while a finger swipes to the next page.
 */
export type CalendarCell = string

/** Position of a cell in the selection. */
type SelectionType = 'none' | 'single' | 'first' | 'selected' | 'last'

export function selectionTypeOf(
  cell: CalendarCell,
  start: CalendarCell | undefined,
  end: CalendarCell | undefined,
): SelectionType {
  if (start === undefined || end === undefined || cell < start || cell > end) return 'none'
  if (start === end) return 'single'
  if (cell === start) return 'first'
  return cell === end ? 'last' : 'selected'
}

type Cells = readonly (CalendarCell | undefined)[]

/** The days of a month, after a blank for each day of its first week that belongs to the previous month. */
export function getCalendarCellsOfMonth(month: Temporal.PlainDate, firstDayOfWeek: number): Cells {
  const start = `${month}`.slice(0, -2)
  const days = Array.from({ length: month.daysInMonth }, (_, index) => start + twoDigits(index + 1))
  return [...blanks((month.dayOfWeek - firstDayOfWeek + 7) % 7), ...days]
}

/**
 * The months of a year. If three selected months extend over New Year, both years show all three of them, in the columns of
 * the year in which they start.
 */
export function getCalendarCellsOfYear(year: number, range: BoundedDateRange | undefined): Cells {
  const all = monthsBetween(year, 1, 12)
  if (!range || range.start.year === range.end.year) return all
  const monthsAfter = range.end.month
  if (year === range.start.year) return [...all, ...monthsBetween(year + 1, 1, monthsAfter)]
  if (year !== range.end.year) return all
  return [...blanks(monthsAfter), ...monthsBetween(year - 1, range.start.month, 12), ...all]
}

const blanks = (count: number): undefined[] => new Array<undefined>(count).fill(undefined)

function monthsBetween(year: number, first: number, last: number): CalendarCell[] {
  return Array.from({ length: last - first + 1 }, (_, index) => `${year}-${twoDigits(first + index)}-01`)
}
