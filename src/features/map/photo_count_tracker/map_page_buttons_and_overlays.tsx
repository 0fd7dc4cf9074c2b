import type { MapPageButtonOrOverlay } from '../map_page_button_or_overlay'
import { PhotoCountTrackerButton } from './photo_count_tracker_button'

export const mapPageButtonsAndOverlays: readonly MapPageButtonOrOverlay[] = [
  { place: 'button', key: 'photo count charts', Content: PhotoCountTrackerButton },
]
