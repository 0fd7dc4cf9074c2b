import type { MapPageElement } from '../map_page_element'
import { PhotoCountTrackerButton } from './photo_count_tracker_button'

export const mapPageElements: readonly MapPageElement[] = [
  { place: 'button', key: 'photo count charts', Content: PhotoCountTrackerButton },
]
