import { defineRoute } from '../../kernel/route'
import type { FilterModel } from '../../models/gallery/filter_model'
import type { PhotoTrackerCounts } from './photo_counts'

/**
 * What the heat map passes when it opens the photo tracker, the page with charts about photos. Without these
 * arguments, the page starts with the gallery's filter.
 */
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
