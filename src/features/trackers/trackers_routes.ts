import { defineRoute } from '../../kernel/route'
import type { FilterModel } from '../../models/gallery/filter_model'
import type { PhotoTrackerCounts } from './photo_counts'

/** Passed when the tracker is opened from the heat map. Without it, the tracker starts with the gallery's filter. */
export interface PhotoTrackerPageArgs {
  readonly filter: FilterModel
  readonly of: 'camera' | 'group'
}

/** Photo tracker: charts of how many photos were taken by time, direction and weather. */
export const photoTrackerRoute = defineRoute<PhotoTrackerPageArgs | undefined>(
  '/home/tracker',
  () => import('./tracker_page'),
)

export const photoTrackerOverviewRoute = defineRoute<PhotoTrackerCounts>(
  '/home/tracker_overview',
  () => import('./tracker_overview_page'),
)
