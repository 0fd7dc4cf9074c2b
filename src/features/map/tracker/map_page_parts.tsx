import type { MapPagePart } from '../map_page_part'
import { PhotoTrackerButton } from './tracker_button'

export const mapPageParts: readonly MapPagePart[] = [
  { place: 'button', key: 'photo tracker', Content: PhotoTrackerButton },
]
