import { AppConfig } from '../kernel/app_config'
import {
  type CalendarDay,
  fromMillisecondsSinceEpoch,
  getCurrentPhoneDateTime,
  type LocalDateTime,
  localDateTime,
} from './camera_time'
import { dateAndMeasurementTexts, monthNames, weekdayNames } from './format_texts'
import { makeSpacesNonBreaking } from './text'

// Dates are formatted without `Intl`, because it's ten times slower and would slow down scrolling. The region is read
// at each call, since a sign-in can change it.

/** Hours and minutes, as in device settings. `LocalDateTime` and `Temporal.PlainTime` are compatible. */
export interface TimeOfDay {
  readonly hour: number
  readonly minute: number
}

/** "05/31/2024" in the US region, else "31/05/2024". */
export function formatDate({ year, month, day }: CalendarDay): string {
  const parts = [padToTwoDigits(month), padToTwoDigits(day)]
  if (AppConfig.userRegion === 'eu') parts.reverse()
  return [...parts, year].join('/')
}

/** In the phone's time zone: "2024-05-31 15:04:05" in the US region, else "31-05-2024 15:04:05". */
export function formatEpochMilliseconds(epochMs: number): string {
  const wall = localDateTime(fromMillisecondsSinceEpoch(epochMs))
  const date = [wall.year, padToTwoDigits(wall.month), padToTwoDigits(wall.day)]
  if (AppConfig.userRegion === 'eu') date.reverse()
  return `${date.join('-')} ${padToTwoDigits(wall.hour)}:${padToTwoDigits(wall.minute)}:${padToTwoDigits(wall.second)}`
}

/** The app's default date format: "May 31, 2024" in the US region, else "31 May 2024". */
export function formatDateWithMonthName(date: CalendarDay): string {
  const month = getShortMonthName(date)
  const isUs = AppConfig.userRegion === 'us'
  return makeSpacesNonBreaking(isUs ? `${month} ${date.day}, ${date.year}` : `${date.day} ${month} ${date.year}`)
}

/** "06 May 2024" in every region, for map objects and periods. */
export function formatDayMonthYear(date: CalendarDay): string {
  return `${padToTwoDigits(date.day)} ${getShortMonthName(date)} ${date.year}`
}

/** Time of a sighting on the map: "06 May 2024, 03:04 pm". */
export function formatMapObjectDateTime(wall: LocalDateTime): string {
  return `${formatDayMonthYear(wall)}, ${formatTimeOfDay(wall)}`
}

/** Time of a photo: "05/31/2024 03:04 pm". */
export function formatCaptureDateTime(wall: LocalDateTime, twelveHours = shouldUse12HourClock()): string {
  return `${formatDate(wall)} ${formatTimeOfDay(wall, twelveHours)}`
}

/** "03:04 pm", or "15:04" with a 24-hour clock. */
export function formatTimeOfDay({ hour, minute }: TimeOfDay, twelveHours = shouldUse12HourClock()): string {
  if (!twelveHours) return `${padToTwoDigits(hour)}:${padToTwoDigits(minute)}`
  return `${padToTwoDigits(hour % 12 || 12)}:${padToTwoDigits(minute)} ${hour < 12 ? dateAndMeasurementTexts.am : dateAndMeasurementTexts.pm}`
}

/** Formats a time without a leading zero: "7:23 am". With a 24-hour clock, the zero stays: "07:23". */
export function formatShortTimeOfDay(time: TimeOfDay, twelveHours = shouldUse12HourClock()): string {
  const text = formatTimeOfDay(time, twelveHours)
  return twelveHours ? text.replace(/^0/, '') : text
}

/** Heading of a day in the gallery: "Today", "31 May", "31 May 2023". */
export function galleryDateLabel(date: CalendarDay, today: CalendarDay = getCurrentPhoneDateTime()): string {
  if (isSameDay(date, today)) return dateAndMeasurementTexts.today
  const dayAndMonth = `${padToTwoDigits(date.day)} ${getMonthName(date)}`
  return date.year === today.year ? dayAndMonth : `${dayAndMonth} ${date.year}`
}

/** "Today" or "Yesterday", undefined for other days. */
export function getTodayOrYesterdayLabel(
  date: CalendarDay,
  today: CalendarDay = getCurrentPhoneDateTime(),
): string | undefined {
  if (isSameDay(date, today)) return dateAndMeasurementTexts.today
  const yesterday = Temporal.PlainDate.from(today).subtract({ days: 1 })
  return isSameDay(date, yesterday) ? dateAndMeasurementTexts.yesterday : undefined
}

/** The shortest label for the days of a range. `end` belongs to the range. */
export function formatRange(
  start: Temporal.PlainDateTime,
  end: Temporal.PlainDateTime,
  now: LocalDateTime = getCurrentPhoneDateTime(),
): string {
  if (isSameDay(start, end)) return getTodayOrYesterdayLabel(start, now) ?? formatDate(start)
  const today = Temporal.PlainDate.from(now)
  const fromSixDaysAgo = start.equals(today.subtract({ days: 6 }).toPlainDateTime())
  if (fromSixDaysAgo && isSameDay(end, today) && end.hour === 23) return dateAndMeasurementTexts.last7Days

  const { days } = start.until(end, { largestUnit: 'days' })
  const areWholeMonths = start.day === 1 && end.day === end.daysInMonth
  if (areWholeMonths && days >= 27 && days <= 31) return monthAndYear(start)
  const isQuarter = areWholeMonths && days >= 80 && days <= 92
  const format = isQuarter ? monthAndYear : formatDate
  return `${format(start)}-${format(end)}`
}

let twelveHours: boolean | undefined

/**
 * Whether to use a 12-hour clock. Browsers don't know the phone's own setting, so this depends on what is usual for the
 * phone's language.
 */
export function shouldUse12HourClock(): boolean {
  twelveHours ??= new Intl.DateTimeFormat(undefined, { hour: 'numeric' }).resolvedOptions().hour12 === true
  return twelveHours
}

function monthAndYear(date: CalendarDay): string {
  return `${getMonthName(date)} ${date.year}`
}

export function getMonthName({ month }: Pick<CalendarDay, 'month'>): string {
  return monthNames[month - 1] ?? ''
}

export function getShortMonthName(date: Pick<CalendarDay, 'month'>): string {
  return getMonthName(date).slice(0, 3)
}

export function getShortWeekdayName({ dayOfWeek }: { readonly dayOfWeek: number }): string {
  return (weekdayNames[dayOfWeek - 1] ?? '').slice(0, 3)
}

function isSameDay(a: CalendarDay, b: CalendarDay): boolean {
  return a.day === b.day && a.month === b.month && a.year === b.year
}

export function padToTwoDigits(value: number): string {
  return value < 10 ? `0${value}` : `${value}`
}
