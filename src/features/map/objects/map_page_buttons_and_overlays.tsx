/*
 * Holds the one button or overlay entry of this folder, which renders
 * `MapObjectsAndEditingControls` at place `always`.
 */
import type { MapPageButtonOrOverlay } from '../map_page_button_or_overlay'
import { MapObjectsAndEditingControls } from './map_objects_and_editing_controls'

export const mapPageButtonsAndOverlays: readonly MapPageButtonOrOverlay[] = [
  { place: 'always', key: 'markers, lines and areas', Content: MapObjectsAndEditingControls },
]
