import type { MapPageAddition } from '../map_page_addition'
import { PhotoCountTrackerButton } from './photo_count_tracker_button'

export const mapPageAdditions: readonly MapPageAddition[] = [
  { place: 'button', key: 'photo count charts', Content: PhotoCountTrackerButton },
]
