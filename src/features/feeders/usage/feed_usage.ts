import type { FeedUsagePeriodLength } from '../../../cloud/api_calls/feeding'
import type { FeedUsageDto } from '../../../models/feeders/feed_usage'
import { findIntervalIndexForServerTime, splitIntoPeriods } from '../../../utils/chart_time_intervals'
import type { TrackerType } from '../../../utils/tracker_and_calendar_periods'
import { createXAxisPoints, type XAxisPoint } from '../../../widgets/charts/x_axis_points'

export const feedUsagePeriodApiValues = {
  day: 'Day',
  day24h: 'Day',
  week: 'Week',
  month: 'Month',
  quarter: 'ThreeMonths',
} as const satisfies Record<TrackerType, FeedUsagePeriodLength>

/**
 * The amounts of feed dispensed in one period, in pounds: one value for each bar of a chart. Values are undefined where
 * nothing was dispensed.
 */
export interface FeedUsage {
  readonly points: readonly XAxisPoint[]
  readonly values: readonly (number | undefined)[]
}

/** Adds up the dispensed feed for each bar of a chart, which is an hour or a day in the feeder's time zone. */
export function calculateFeedUsage(
  type: TrackerType,
  start: Temporal.PlainDate,
  usages: readonly FeedUsageDto[],
): FeedUsage {
  const intervals = splitIntoPeriods(type, start, 'feeder')
  const values = intervals.map((): number | undefined => undefined)
  for (const { when, consumpion } of usages) {
    const at = findIntervalIndexForServerTime(intervals, when)
    if (at >= 0) values[at] = (values[at] ?? 0) + consumpion
  }
  return { points: createXAxisPoints(type, intervals), values }
}
