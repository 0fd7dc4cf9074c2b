import type { Interval } from '../../utils/intervals'
import { intervalOverviewLabel, quarterLabels, trackerAxisLabel } from '../../utils/period_labels'
import type { TrackerType } from '../../utils/periods'
import type { IconShape } from '../icons/icon'

/** A place along a chart, for which each of its series has a value or none. */
export interface ChartPlace {
  /** Stands under the axis. Most places have none, so that the row stays readable. */
  readonly label: string
  /** Stands there in its place. */
  readonly icon?: IconShape
  /** What it is called when someone points at it. */
  readonly title: string
}

/** The places of a chart over time, from `splitIntoPeriods`. `isRws`: split as finely as a weather station measures. */
export function chartPlaces(
  type: TrackerType,
  intervals: readonly Interval[],
  { isRws = false } = {},
): readonly ChartPlace[] {
  const weeks = type === 'quarter' && isRws ? quarterLabels(intervals) : undefined
  return intervals.map((interval, at) => ({
    label: weeks ? (weeks.get(at) ?? '') : trackerAxisLabel(interval.start, type, { isRws }),
    // Hundreds of titles, of which a finger asks for one.
    get title() {
      const title = intervalOverviewLabel(interval, type)
      return type === 'week' && isRws ? `${title} ${intervalOverviewLabel(interval, 'day')}` : title
    },
  }))
}
