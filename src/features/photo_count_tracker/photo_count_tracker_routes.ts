import { defineRoute } from '../../kernel/route'
import type { FilterModel } from '../../models/gallery/filter_model'
import type { PhotoCountsForCharts } from './photo_counts'

/** Arguments from the heat map. Without them, the page starts with the gallery's filter. */
export interface PhotoCountTrackerPageArgs {
  readonly filter: FilterModel
  readonly of: 'camera' | 'group'
}

/** Charts of how many photos were taken by time, direction and weather. */
export const photoCountTrackerRoute = defineRoute<PhotoCountTrackerPageArgs | undefined>(
  '/home/tracker',
  () => import('./tracker_page'),
)

export const photoCountTrackerOverviewRoute = defineRoute<PhotoCountsForCharts>(
  '/home/tracker_overview',
  () => import('./tracker_overview_page'),
)
