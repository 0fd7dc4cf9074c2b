/*
 * Puts `MapObjectsView` into the list of map parts.
 */
import type { MapPart } from '../map_part'
import { MapObjectsView } from './map_objects'

export const mapParts: readonly MapPart[] = [
  { place: 'always', key: 'markers, lines and areas', Content: MapObjectsView },
]
