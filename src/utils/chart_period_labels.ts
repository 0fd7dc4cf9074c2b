import { AppConfig } from '../kernel/app_config'
import { type BoundedDateRange, getCurrentPhoneDate, type TimeRange } from './calendar_periods'
import {
  formatDayMonthYear,
  getMonthName,
  getShortMonthName,
  getShortWeekdayName,
  getTodayOrYesterdayLabel,
  padToTwoDigits,
} from './date_formats'
import { dateAndMeasurementTexts } from './format_texts'
import type { TrackerType } from './tracker_and_calendar_periods'

type Time = Temporal.PlainDateTime

/** Title of a period: "Today", "Mon 06 May 2024", "06 May 2024 - 12 May 2024", "May 2024". */
export function formatCalendarPeriodWithYear(
  type: TrackerType,
  { start, end }: BoundedDateRange,
  today = getCurrentPhoneDate(),
): string {
  if (type === 'week') return `${formatDayMonthYear(start)} - ${formatDayMonthYear(end)}`
  if (type === 'month') return `${getMonthName(start)} ${start.year}`
  if (type === 'quarter') return `${getMonthName(start)} ${start.year} - ${lastMonthName(start, end)} ${end.year}`
  return getTodayOrYesterdayLabel(start, today) ?? `${getShortWeekdayName(start)} ${formatDayMonthYear(start)}`
}

/** Label of the selection in a calendar, which already shows the year: "Mon, May 6", "May 6 - May 12", "May - July". */
export function selectionLabel(type: TrackerType, { start, end }: BoundedDateRange): string {
  if (type === 'week') return `${monthAndDay(start)} - ${monthAndDay(end)}`
  if (type === 'month') return getMonthName(start)
  if (type === 'quarter') return `${getMonthName(start)} - ${getMonthName(end)}`
  return `${getShortWeekdayName(start)}, ${monthAndDay(start)}`
}

/**
 * Label of a period: "Today", "Mon, May 06", "May 06 2023 - May 12 2023", "May". The current year is left out.
 */
export function formatCalendarPeriodCompactly(
  type: TrackerType,
  { start, end }: BoundedDateRange,
  today = getCurrentPhoneDate(),
): string {
  const yearOf = (date: Temporal.PlainDate) => (start.year === today.year ? '' : ` ${date.year}`)
  const day = (date: Temporal.PlainDate) => `${getShortMonthName(date)} ${padToTwoDigits(date.day)}${yearOf(date)}`
  if (type === 'week') return `${day(start)} - ${day(end)}`
  if (type === 'month') return getMonthName(start) + yearOf(start)
  if (type === 'quarter') return `${getMonthName(start)}${yearOf(start)} - ${lastMonthName(start, end)}${yearOf(end)}`
  return getTodayOrYesterdayLabel(start, today) ?? `${getShortWeekdayName(start)}, ${day(start)}`
}

/**
 * Returns the name of a quarter's last month. Uses the short name if the quarter begins in September or December,
 * since the label would otherwise be too long.
 */
function lastMonthName(start: Temporal.PlainDate, end: Temporal.PlainDate): string {
  return start.month === 9 || start.month === 12 ? getShortMonthName(end) : getMonthName(end)
}

/** Label on the axis of a chart. Empty for some points if there are many, to keep the axis readable. */
export function trackerAxisLabel(start: Time, type: TrackerType, { isRws = false } = {}): string {
  const { day, daysInMonth, hour } = start
  switch (type) {
    case 'day':
    case 'day24h': {
      // The charts of a weather station have a point every five minutes. Label at most one point per hour: the one at
      // 25 minutes, near the middle of the hour.
      if ((isRws && start.minute !== 25) || hour % 3 !== 0) return ''
      if (type === 'day24h') return String(hour)
      return `${hour % 12 || 12}${hour === 0 ? 'A' : hour === 12 ? 'P' : ''}`
    }
    case 'week':
      return isRws && hour !== 12 ? '' : getShortWeekdayName(start)
    case 'month':
      return [1, 8, 15, 22, daysInMonth].includes(day) ? String(day) : ''
    case 'quarter':
      if (day === 1) return getShortMonthName(start)
      return day === 13 ? middleOfMonth(start) : ''
  }
}

/** Label of the selected interval of a chart: "3PM", "Mon", "3 / 15", "1/7 - 1/14". */
export function intervalOverviewLabel(range: TimeRange, type: TrackerType): string {
  const { start } = range
  const last = lastMoment(range)
  if (type === 'day') return hourWithAmPm(start)
  if (type === 'day24h') return padToTwoDigits(start.hour)
  if (type === 'week') return getShortWeekdayName(start)
  if (isSameDay(start, last)) return shortDate(start, ' / ')
  return `${shortDate(start, '/')} - ${shortDate(last, '/')}`
}

/** Label of a single point, such as the maximum: "15:00", "Mon", "7", "Jan 7". */
export function pointLabel(time: Time, type: TrackerType): string {
  if (type === 'week') return getShortWeekdayName(time)
  if (type === 'month') return String(time.day)
  if (type === 'quarter') return monthAndDay(time)
  return `${padToTwoDigits(time.hour)}:${padToTwoDigits(time.minute)}`
}

/** Label of a table row: "3AM - 6AM", "21 - 0", "Mon", "Jan 8 - 14". */
export function periodLabel(range: TimeRange, type: TrackerType): string {
  const { start, end } = range
  if (type === 'day') return `${hourWithAmPm(start)} - ${hourWithAmPm(end)}`
  if (type === 'day24h') return `${start.hour} - ${end.hour}`
  if (type === 'week') return getShortWeekdayName(start)
  const last = lastMoment(range)
  return isSameDay(start, last) ? monthAndDay(start) : `${monthAndDay(start)} - ${last.day}`
}

/**
 * Axis labels for a chart of three months, by the index of the week. The week in which a month begins is labeled with
 * the month's name, and a week near its middle with the day, such as "15". There are at most six labels.
 */
export function getThreeMonthChartAxisLabels(weeks: readonly TimeRange[]): ReadonlyMap<number, string> {
  const labels = new Map<number, string>()
  for (const [at, week] of weeks.slice(0, -1).entries()) {
    if (labels.size >= 6) break
    const label = quarterGraphLabel(week)
    if (!label) continue
    const isMonth = Number.isNaN(Number(label))
    for (const [otherWeek, otherLabel] of labels) if (isMonth && otherLabel === label) labels.delete(otherWeek)
    labels.set(at, label)
  }
  return labels
}

function quarterGraphLabel({ start, end }: TimeRange): string {
  const month = end.toPlainDate().with({ day: 1 }).toPlainDateTime()
  const containsMonthStart =
    Temporal.PlainDateTime.compare(start, month) <= 0 && Temporal.PlainDateTime.compare(month, end) < 0
  if (containsMonthStart) return getShortMonthName(month)
  const weekOfMonth = Math.ceil((start.with({ day: 1 }).dayOfWeek + start.day - 1) / 7)
  return weekOfMonth === 3 ? middleOfMonth(start) : ''
}

function middleOfMonth({ daysInMonth }: Time): string {
  return String(Math.trunc(daysInMonth / 2))
}

function lastMoment({ end }: TimeRange): Time {
  return end.subtract({ milliseconds: 1 })
}

function isSameDay(a: Time, b: Time): boolean {
  return a.toPlainDate().equals(b.toPlainDate())
}

function hourWithAmPm({ hour }: Time): string {
  return `${hour % 12 || 12}${(hour < 12 ? dateAndMeasurementTexts.am : dateAndMeasurementTexts.pm).toUpperCase()}`
}

function monthAndDay(date: Time | Temporal.PlainDate): string {
  return `${getShortMonthName(date)} ${date.day}`
}

function shortDate({ month, day }: Time, separator: string): string {
  return (AppConfig.userRegion === 'us' ? [month, day] : [day, month]).join(separator)
}
