import { route } from '../../kernel/route'
import type { FilterModel } from '../../models/gallery/filter_model'
import type { PhotoCounts } from './photo_counts'

/** Opened from what the map has counted; else the tracker begins with what the gallery is filtered by. */
export interface TrackerArgument {
  readonly filter: FilterModel
  readonly of: 'camera' | 'group'
}

/** How many photos the cameras took, and when, where to and in which weather. */
export const trackerRoute = route<TrackerArgument | undefined>('/home/tracker', () => import('./tracker_page'))

export const trackerOverviewRoute = route<PhotoCounts>(
  '/home/tracker_overview',
  () => import('./tracker_overview_page'),
)
