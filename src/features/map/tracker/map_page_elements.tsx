import type { MapPageElement } from '../map_page_element'
import { PhotoTrackerButton } from './tracker_button'

export const mapPageElements: readonly MapPageElement[] = [
  { place: 'button', key: 'photo tracker', Content: PhotoTrackerButton },
]
