/*
 * Gives the map page `MapObjectsAndEditingControls` as a single entry whose place is `always`.
 */
import type { MapPageAddition } from '../map_page_addition'
import { MapObjectsAndEditingControls } from './map_objects_and_editing_controls'

export const mapPageAdditions: readonly MapPageAddition[] = [
  { place: 'always', key: 'markers, lines and areas', Content: MapObjectsAndEditingControls },
]
