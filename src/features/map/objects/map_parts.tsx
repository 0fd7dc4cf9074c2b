import type { MapPart } from '../map_part'
import { MapObjects } from './map_objects'

export const mapParts: readonly MapPart[] = [{ place: 'always', key: 'markers, lines and areas', Content: MapObjects }]
