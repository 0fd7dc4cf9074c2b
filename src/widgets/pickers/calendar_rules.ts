import {
  BoundedDateRange,
  getEarlierOfTwoDates,
  getFirstDayOfMonth,
  getLaterOfTwoDates,
  isDateAfter,
  type SelectableDateRange,
  startOfWeek,
} from '../../utils/calendar_periods'
import { padToTwoDigits } from '../../utils/date_formats'
import type { CalendarType } from '../../utils/tracker_and_calendar_periods'

export const showsDays = (type: CalendarType): boolean => type === 'day' || type === 'week'

export function clampDate(date: Temporal.PlainDate, { first, last }: SelectableDateRange): Temporal.PlainDate {
  return getLaterOfTwoDates(getEarlierOfTwoDates(date, last), first)
}

/**
 * Returns the first day of the period that a tap on a day or month selects. At the end of the calendar, a week or
 * quarter starts earlier, so that it still has its full length. With `extendToWeekEnd`, the last week starts on
 * Monday instead, and may end after the calendar's last date.
 */
export function getFirstDayOfTappedPeriod(
  type: CalendarType,
  bounds: SelectableDateRange,
  tapped: Temporal.PlainDate,
  extendToWeekEnd = false,
): Temporal.PlainDate {
  if (type === 'quarter') {
    const lastStart = getFirstDayOfMonth(bounds.last).subtract({ months: 2 })
    return getLaterOfTwoDates(
      getEarlierOfTwoDates(getFirstDayOfMonth(tapped), lastStart),
      getFirstDayOfMonth(bounds.first),
    )
  }
  if (type !== 'week') return tapped
  const monday = startOfWeek(tapped)
  const isInLastWeek = isDateAfter(tapped.add({ days: 6 }), bounds.last) && monday.equals(startOfWeek(bounds.last))
  if (extendToWeekEnd && isInLastWeek) return getLaterOfTwoDates(monday, bounds.first)
  return BoundedDateRange.forPeriod('week', tapped, bounds).start
}

export function getSelectedDateRange(
  type: CalendarType,
  bounds: SelectableDateRange,
  selected: Temporal.PlainDate,
): BoundedDateRange {
  return BoundedDateRange.forPeriod(type, getFirstDayOfTappedPeriod(type, bounds, selected), bounds)
}

/**
 * A day of the calendar, such as "2024-05-31". A month is represented by its first day. These strings can be compared
 * like dates, but are created faster, so that swiping to the next page stays smooth.
 */
export type CalendarCellDate = string

/** Where a day or month of the calendar lies in the selected date range. `none` means outside of the range. */
type SelectionType = 'none' | 'single' | 'first' | 'selected' | 'last'

export function selectionTypeOf(
  cell: CalendarCellDate,
  start: CalendarCellDate | undefined,
  end: CalendarCellDate | undefined,
): SelectionType {
  if (start === undefined || end === undefined || cell < start || cell > end) return 'none'
  if (start === end) return 'single'
  if (cell === start) return 'first'
  return cell === end ? 'last' : 'selected'
}

type Cells = readonly (CalendarCellDate | undefined)[]

/**
 * Returns the cells of a month in the calendar: a blank for each weekday before the first of the month, then the
 * days.
 */
export function getDaysOnMonthPage(month: Temporal.PlainDate, firstDayOfWeek: number): Cells {
  const start = `${month}`.slice(0, -2)
  const days = Array.from({ length: month.daysInMonth }, (_, index) => start + padToTwoDigits(index + 1))
  return [...blanks((month.dayOfWeek - firstDayOfWeek + 7) % 7), ...days]
}

/**
 * Returns the months that the calendar shows on the page of a year, usually January to December. If the selected
 * range extends over New Year, the pages of both years show the whole range. Blank cells keep each month in its usual
 * column.
 */
export function getMonthsOnYearPage(year: number, range: BoundedDateRange | undefined): Cells {
  const all = monthsBetween(year, 1, 12)
  if (!range || range.start.year === range.end.year) return all
  const monthsAfter = range.end.month
  if (year === range.start.year) return [...all, ...monthsBetween(year + 1, 1, monthsAfter)]
  if (year !== range.end.year) return all
  return [...blanks(monthsAfter), ...monthsBetween(year - 1, range.start.month, 12), ...all]
}

const blanks = (count: number): undefined[] => new Array<undefined>(count).fill(undefined)

function monthsBetween(year: number, first: number, last: number): CalendarCellDate[] {
  return Array.from({ length: last - first + 1 }, (_, index) => `${year}-${padToTwoDigits(first + index)}-01`)
}
