import type { MapPart } from '../map_part'
import { TrackerButton } from './tracker_button'

export const mapParts: readonly MapPart[] = [{ place: 'button', key: 'photo tracker', Content: TrackerButton }]
