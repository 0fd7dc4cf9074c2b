/*
 * Offers `MapObjectsView` as the only map page part here.
 */
import type { MapPagePart } from '../map_page_part'
import { MapObjectsView } from './map_objects'

export const mapPageParts: readonly MapPagePart[] = [
  { place: 'always', key: 'markers, lines and areas', Content: MapObjectsView },
]
