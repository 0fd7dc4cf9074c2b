import { getThreeMonthChartAxisLabels, intervalOverviewLabel, trackerAxisLabel } from '../../utils/chart_period_labels'
import type { ChartIntervalTimeRange } from '../../utils/chart_time_intervals'
import type { TrackerType } from '../../utils/tracker_and_calendar_periods'
import type { IconComponent } from '../icons/icon'

/** A position on the horizontal axis of a chart, such as an hour. Each series has at most one value for it. */
export interface XAxisPoint {
  /** Label on the axis. Empty for some positions if there are many, so that the labels stay readable. */
  readonly label: string
  /** Icon that is shown instead of the label. */
  readonly icon?: IconComponent
  /** Full name of this point on the axis. Shown while the cursor is at the point. */
  readonly title: string
}

/**
 * Creates the positions on a chart's horizontal axis from the result of `splitIntoPeriods`. Set `isRws` for weather
 * stations: their charts have other periods, which need other labels.
 */
export function createXAxisPoints(
  type: TrackerType,
  intervals: readonly ChartIntervalTimeRange[],
  { isRws = false } = {},
): readonly XAxisPoint[] {
  const weeks = type === 'quarter' && isRws ? getThreeMonthChartAxisLabels(intervals) : undefined
  return intervals.map((interval, at) => ({
    label: weeks ? (weeks.get(at) ?? '') : trackerAxisLabel(interval.start, type, { isRws }),
    // Computed on demand: a chart has hundreds of titles, and the cursor needs one.
    get title() {
      const title = intervalOverviewLabel(interval, type)
      return type === 'week' && isRws ? `${title} ${intervalOverviewLabel(interval, 'day')}` : title
    },
  }))
}
