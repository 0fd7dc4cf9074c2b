import { AppConfig } from '../kernel/app_config'
import type { CalendarDay } from './camera_time'
import { shortMonthName, twoDigits } from './date_formats'

// Charges, ends and pauses of plans have a day but no hour. The cloud writes the day as its midnight in UTC, which in
// America is still the evening before: so the day is read in UTC, never by the phone's clock.

/** The day that a date of a plan or bill stands for. */
export function billingDay(epochMs: number): Temporal.PlainDate
export function billingDay(epochMs: number | undefined): Temporal.PlainDate | undefined
export function billingDay(epochMs: number | undefined): Temporal.PlainDate | undefined {
  if (epochMs === undefined) return undefined
  return Temporal.Instant.fromEpochMilliseconds(epochMs).toZonedDateTimeISO('UTC').toPlainDate()
}

/** The same of an ISO text; undefined when it holds no date. */
export function billingDayOf(text: string | undefined): Temporal.PlainDate | undefined {
  try {
    return text ? Temporal.PlainDate.from(text.slice(0, 10)) : undefined
  } catch {
    return undefined
  }
}

/** For days that the cloud counts from now on. */
export const billingToday = (): Temporal.PlainDate => Temporal.Now.plainDateISO('UTC')

/** Where the phone is. */
export const today = (): Temporal.PlainDate => Temporal.Now.plainDateISO()

/** Calendar days, however long each of them is. Negative when the day has passed. */
export const daysUntil = (day: Temporal.PlainDate, from: Temporal.PlainDate = today()): number => from.until(day).days

/** The mark behind it that can't be seen keeps a date on one line. */
const hyphen = '-\u2060'

/** "May-31-2024" in the US region, else "31-May-2024". */
export function formatBillingDay(day: CalendarDay): string {
  const parts = [shortMonthName(day), twoDigits(day.day)]
  if (AppConfig.userRegion === 'eu') parts.reverse()
  return [...parts, day.year].join(hyphen)
}
