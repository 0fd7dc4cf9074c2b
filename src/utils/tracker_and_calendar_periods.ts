import { shouldUse12HourClock } from './date_formats'

export type CalendarType = 'day' | 'week' | 'month' | 'quarter'

/** The periods of charts. `day` has labels for a 12-hour clock, `day24h` for a 24-hour clock. */
export type TrackerType = CalendarType | 'day24h'

/** Converts a chart type to a calendar type. Calendars don't depend on whether the clock has 12 or 24 hours. */
export const convertChartPeriodForCalendar = (type: TrackerType): CalendarType => (type === 'day24h' ? 'day' : type)

export const isSingleDayPeriod = (type: TrackerType): boolean => convertChartPeriodForCalendar(type) === 'day'

export function trackerTypeForClock(): TrackerType {
  return shouldUse12HourClock() ? 'day' : 'day24h'
}
