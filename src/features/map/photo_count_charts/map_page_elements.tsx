import type { MapPageElement } from '../map_page_element'
import { PhotoCountChartsButton } from './photo_count_charts_button'

export const mapPageElements: readonly MapPageElement[] = [
  { place: 'button', key: 'photo count charts', Content: PhotoCountChartsButton },
]
