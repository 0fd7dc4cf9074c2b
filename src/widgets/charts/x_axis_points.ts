import type { ChartTimeInterval } from '../../utils/chart_time_intervals'
import { getQuarterChartAxisLabels, intervalOverviewLabel, trackerAxisLabel } from '../../utils/period_labels'
import type { TrackerType } from '../../utils/periods'
import type { IconComponent } from '../icons/icon'

/** A position on the horizontal axis of a chart, such as an hour. Each series has at most one value for it. */
export interface XAxisPoint {
  /** Label on the axis. Most places have none, so that the row stays readable. */
  readonly label: string
  /** Icon that is shown instead of the label. */
  readonly icon?: IconComponent
  /** Full name, shown at the cursor. */
  readonly title: string
}

/**
 * Creates the places of a chart from the result of `splitIntoPeriods`. `isRws`: whether the periods are the shorter ones of
 * a weather station.
 */
export function createXAxisPoints(
  type: TrackerType,
  intervals: readonly ChartTimeInterval[],
  { isRws = false } = {},
): readonly XAxisPoint[] {
  const weeks = type === 'quarter' && isRws ? getQuarterChartAxisLabels(intervals) : undefined
  return intervals.map((interval, at) => ({
    label: weeks ? (weeks.get(at) ?? '') : trackerAxisLabel(interval.start, type, { isRws }),
    // Computed on demand: a chart has hundreds of titles, and the cursor needs one.
    get title() {
      const title = intervalOverviewLabel(interval, type)
      return type === 'week' && isRws ? `${title} ${intervalOverviewLabel(interval, 'day')}` : title
    },
  }))
}
