import { AppConfig } from '../kernel/app_config'
import { getCurrentPhoneDate } from './calendar_periods'
import type { CalendarDay } from './camera_time'
import { getShortMonthName, padToTwoDigits } from './date_formats'

// Charges, ends and pauses of plans have a date without a time. The server sends midnight in UTC, which is still the
// previous evening in America. So these dates are read in UTC, never in the phone's time zone.

export function getBillingDateFromEpochMs(epochMs: number): Temporal.PlainDate
export function getBillingDateFromEpochMs(epochMs: number | undefined): Temporal.PlainDate | undefined
export function getBillingDateFromEpochMs(epochMs: number | undefined): Temporal.PlainDate | undefined {
  if (epochMs === undefined) return undefined
  return Temporal.Instant.fromEpochMilliseconds(epochMs).toZonedDateTimeISO('UTC').toPlainDate()
}

/** Like `getBillingDateFromEpochMs`, for an ISO string. Undefined if it isn't a date. */
export function parseBillingDate(text: string | undefined): Temporal.PlainDate | undefined {
  try {
    return text ? Temporal.PlainDate.from(text.slice(0, 10)) : undefined
  } catch {
    return undefined
  }
}

/** Today's date in UTC, from which the server counts days. */
export const getTodayInUtc = (): Temporal.PlainDate => Temporal.Now.plainDateISO('UTC')

/** Number of calendar days until a date. Negative if it has passed. */
export const getDaysUntilDate = (day: Temporal.PlainDate, from: Temporal.PlainDate = getCurrentPhoneDate()): number =>
  from.until(day).days

/** Hyphen with a word joiner, which prevents a line break within the date. */
const hyphen = '-\u2060'

/** "May-31-2024" in the US region, else "31-May-2024". */
export function formatBillingDate(day: CalendarDay): string {
  const parts = [getShortMonthName(day), padToTwoDigits(day.day)]
  if (AppConfig.userRegion === 'eu') parts.reverse()
  return [...parts, day.year].join(hyphen)
}
