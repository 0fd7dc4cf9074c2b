import { AppConfig } from '../kernel/app_config'
import {
  type CalendarDay,
  fromMillisecondsSinceEpoch,
  localDateTime,
  phoneWallClock,
  type WallClock,
} from './camera_time'
import { formatTexts, monthNames, weekdayNames } from './format_texts'
import { unbroken } from './text'

// Dates are written by hand, not by `Intl`: that takes ten times as long, and lists write them while they scroll. The
// region is read at each call, since a sign-in can change it.

/** What the settings of devices hold: no date, no seconds. A `WallClock` and a `Temporal.PlainTime` are one as well. */
export interface TimeOfDay {
  readonly hour: number
  readonly minute: number
}

/** "05/31/2024" in the US region, else "31/05/2024". */
export function formatDate(date: CalendarDay): string {
  return inRegionOrder(date, twoDigits(date.month), '/')
}

/** The day of a moment by the phone's clock, for plans and bills: "May-31-2024" in the US region, else "31-May-2024". */
export function formatRegionalDate(epochMs: number, separator: string, month: 'number' | 'name'): string {
  const date = localDateTime(fromMillisecondsSinceEpoch(epochMs))
  return inRegionOrder(date, month === 'number' ? twoDigits(date.month) : shortMonthName(date), separator)
}

/** When a device last spoke to the cloud, by the phone's clock: "2024-05-31 15:04:05". */
export function formatEpochMilliseconds(epochMs: number): string {
  const wall = localDateTime(fromMillisecondsSinceEpoch(epochMs))
  const date = [wall.year, twoDigits(wall.month), twoDigits(wall.day)]
  if (AppConfig.userRegion === 'eu') date.reverse()
  return `${date.join('-')} ${twoDigits(wall.hour)}:${twoDigits(wall.minute)}:${twoDigits(wall.second)}`
}

/** A day as people write it, wherever no other form is asked for: "May 31, 2024" in the US region, else "31 May 2024". */
export function plainDate(date: CalendarDay): string {
  const month = shortMonthName(date)
  const isUs = AppConfig.userRegion === 'us'
  return unbroken(isUs ? `${month} ${date.day}, ${date.year}` : `${date.day} ${month} ${date.year}`)
}

/** "06 May 2024" in every region: for what people note on the map, and to name a period. */
export function dayMonthYear(date: CalendarDay): string {
  return `${twoDigits(date.day)} ${shortMonthName(date)} ${date.year}`
}

/** When something on the map was seen: "06 May 2024, 03:04 pm". */
export function formatObservedTime(wall: WallClock): string {
  return `${dayMonthYear(wall)}, ${formatTimeOfDay(wall)}`
}

/** When a photo was taken: "05/31/2024 03:04 pm". */
export function formatCaptureTime(wall: WallClock, twelveHours = usesTwelveHours()): string {
  return `${formatDate(wall)} ${formatTimeOfDay(wall, twelveHours)}`
}

/** "03:04 pm", or "15:04" where people count so. */
export function formatTimeOfDay({ hour, minute }: TimeOfDay, twelveHours = usesTwelveHours()): string {
  if (!twelveHours) return `${twoDigits(hour)}:${twoDigits(minute)}`
  return `${twoDigits(hour % 12 || 12)}:${twoDigits(minute)} ${hour < 12 ? formatTexts.am : formatTexts.pm}`
}

/** As people say it: "7:23 am", or "07:23" where they count to 24. */
export function spokenTimeOfDay(time: TimeOfDay, twelveHours = usesTwelveHours()): string {
  const text = formatTimeOfDay(time, twelveHours)
  return twelveHours ? text.replace(/^0/, '') : text
}

/** The heading above a day's photos: "Today", "31 May", "31 May 2023". */
export function galleryDateLabel(date: CalendarDay, today: CalendarDay = phoneWallClock()): string {
  if (isSameDay(date, today)) return formatTexts.today
  const dayAndMonth = `${twoDigits(date.day)} ${monthName(date)}`
  return date.year === today.year ? dayAndMonth : `${dayAndMonth} ${date.year}`
}

/** The name of a day that needs no date. */
export function dayLabel(date: CalendarDay, today: CalendarDay = phoneWallClock()): string | undefined {
  if (isSameDay(date, today)) return formatTexts.today
  const yesterday = Temporal.PlainDate.from(today).subtract({ days: 1 })
  return isSameDay(date, yesterday) ? formatTexts.yesterday : undefined
}

/** The shortest words for a range of days, whose end is its last millisecond. */
export function formatRange(
  start: Temporal.PlainDateTime,
  end: Temporal.PlainDateTime,
  now: WallClock = phoneWallClock(),
): string {
  const { hours } = start.until(end, { largestUnit: 'hours' })
  if (hours < 24) {
    const label = dayLabel(start, now)
    if (label) return label
    if (hours === 23) return formatDate(start)
  }
  const today = Temporal.PlainDate.from(now)
  const fromSixDaysAgo = start.equals(today.subtract({ days: 6 }).toPlainDateTime())
  if (fromSixDaysAgo && isSameDay(end, today) && end.hour === 23) return formatTexts.last7Days

  const days = Math.trunc(hours / 24)
  const isWholeMonth = days >= 27 && days <= 31 && start.day === 1 && end.day === end.daysInMonth
  if (isWholeMonth) return monthAndYear(start)
  const isQuarter = days >= 80 && days <= 92 && end.with({ day: 1 }).subtract({ months: 2 }).month === start.month
  const format = isQuarter ? monthAndYear : formatDate
  return `${format(start)}-${format(end)}`
}

let twelveHours: boolean | undefined

/** Whether the phone's clock counts to twelve. A browser knows only what is usual where its language is spoken. */
export function usesTwelveHours(): boolean {
  twelveHours ??= new Intl.DateTimeFormat(undefined, { hour: 'numeric' }).resolvedOptions().hour12 === true
  return twelveHours
}

function inRegionOrder({ year, day }: CalendarDay, month: string, separator: string): string {
  const dayText = twoDigits(day)
  const [first, second] = AppConfig.userRegion === 'us' ? [month, dayText] : [dayText, month]
  return `${first}${separator}${second}${separator}${year}`
}

function monthAndYear(date: CalendarDay): string {
  return `${monthName(date)} ${date.year}`
}

export function monthName({ month }: Pick<CalendarDay, 'month'>): string {
  return monthNames[month - 1] ?? ''
}

/** "May" */
export function shortMonthName(date: Pick<CalendarDay, 'month'>): string {
  return monthName(date).slice(0, 3)
}

/** "Mon" */
export function shortWeekdayName({ dayOfWeek }: { readonly dayOfWeek: number }): string {
  return (weekdayNames[dayOfWeek - 1] ?? '').slice(0, 3)
}

function isSameDay(a: CalendarDay, b: CalendarDay): boolean {
  return a.day === b.day && a.month === b.month && a.year === b.year
}

export function twoDigits(value: number): string {
  return value < 10 ? `0${value}` : `${value}`
}
