import {
  type BoundedDateRange,
  countMonthsBetween,
  getFirstDayOfMonth,
  getWeekdayThatStartsWeek,
  type SelectableDateRange,
} from '../../utils/calendar_periods'
import { getMonthName } from '../../utils/date_formats'
import { weekdayNames } from '../../utils/format_texts'
import type { CalendarType } from '../../utils/tracker_and_calendar_periods'
import { type CalendarCellDate, getDaysOnMonthPage, getMonthsOnYearPage, showsDays } from './calendar_rules'
import { pickerTexts } from './picker_texts'

/** Layout of a calendar whose pages show the days of a month or the months of a year. */
export interface CalendarGridModel {
  readonly unit: 'day' | 'month'
  readonly count: number
  readonly pageOf: (date: Temporal.PlainDate) => number
  readonly firstOf: (page: number) => Temporal.PlainDate
  readonly titleOf: (page: number) => string
  readonly cellsOf: (page: number, range: BoundedDateRange | undefined) => readonly (CalendarCellDate | undefined)[]
  readonly cellOf: (date: Temporal.PlainDate) => CalendarCellDate
  readonly textOf: (cell: CalendarCellDate) => string
  /** Full name of a cell for screen readers, including what the heading and the column show. */
  readonly labelOf: (cell: CalendarCellDate, column: number) => string
  readonly bounds: SelectableDateRange
  /** How far each key moves the focus. */
  readonly steps: Readonly<Record<string, Temporal.DurationLike>>
  readonly previous: string
  readonly next: string
}

export function createCalendarGridModel(type: CalendarType, bounds: SelectableDateRange): CalendarGridModel {
  return showsDays(type) ? gridOfDays(bounds) : gridOfMonths(bounds)
}

function gridOfDays(bounds: SelectableDateRange): CalendarGridModel {
  const start = getFirstDayOfMonth(bounds.first)
  const weekStart = getWeekdayThatStartsWeek()
  const firstOf = (page: number) => start.add({ months: page })
  return {
    unit: 'day',
    count: countMonthsBetween(start, bounds.last) + 1,
    pageOf: date => countMonthsBetween(start, date),
    firstOf,
    titleOf: page => monthAndYear(firstOf(page)),
    cellsOf: page => getDaysOnMonthPage(firstOf(page), weekStart),
    cellOf: date => `${date}`,
    textOf: cell => `${Number(cell.slice(-2))}`,
    labelOf: (cell, column) => {
      const weekday = weekdayNames[(weekStart - 1 + column) % 7]
      return `${weekday}, ${monthOf(cell)} ${Number(cell.slice(-2))}, ${cell.slice(0, 4)}`
    },
    bounds,
    steps: { ...arrows({ days: 1 }, { days: 7 }), PageUp: { months: -1 }, PageDown: { months: 1 } },
    previous: pickerTexts.previousMonth,
    next: pickerTexts.nextMonth,
  }
}

function gridOfMonths({ first, last }: SelectableDateRange): CalendarGridModel {
  return {
    unit: 'month',
    count: last.year - first.year + 1,
    pageOf: date => date.year - first.year,
    firstOf: page => new Temporal.PlainDate(first.year + page, 1, 1),
    titleOf: page => `${first.year + page}`,
    cellsOf: (page, range) => getMonthsOnYearPage(first.year + page, range),
    cellOf: date => `${getFirstDayOfMonth(date)}`,
    textOf: monthOf,
    labelOf: cell => `${monthOf(cell)} ${cell.slice(0, 4)}`,
    bounds: { first: getFirstDayOfMonth(first), last: getFirstDayOfMonth(last) },
    steps: { ...arrows({ months: 1 }, { months: 3 }), PageUp: { years: -1 }, PageDown: { years: 1 } },
    previous: pickerTexts.previousYear,
    next: pickerTexts.nextYear,
  }
}

const monthOf = (cell: CalendarCellDate): string => getMonthName({ month: Number(cell.slice(5, 7)) })
const monthAndYear = (date: Temporal.PlainDate): string => `${getMonthName(date)} ${date.year}`

function arrows(step: Temporal.DurationLike, row: Temporal.DurationLike): Record<string, Temporal.DurationLike> {
  const back = (duration: Temporal.DurationLike) => Temporal.Duration.from(duration).negated()
  return { ArrowLeft: back(step), ArrowRight: step, ArrowUp: back(row), ArrowDown: row }
}
