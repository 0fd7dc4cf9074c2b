import { shouldUse12HourClock } from './date_formats'

export type CalendarType = 'day' | 'week' | 'month' | 'quarter'

/**
 * The periods of charts. A chart of one day is labeled with a 12-hour clock for `day`, and with a 24-hour clock for
 * `day24h`.
 */
export type TrackerType = CalendarType | 'day24h'

/** Converts a chart type to a calendar type. Calendars don't depend on whether the clock has 12 or 24 hours. */
export const getCalendarPeriodType = (type: TrackerType): CalendarType => (type === 'day24h' ? 'day' : type)

/** Whether a period is one day. */
export const isSingleDayPeriod = (type: TrackerType): boolean => getCalendarPeriodType(type) === 'day'

/** Returns the chart type for one day: `day` for a 12-hour clock, `day24h` for a 24-hour clock. */
export function trackerTypeForClock(): TrackerType {
  return shouldUse12HourClock() ? 'day' : 'day24h'
}
