/*
 * Declares `MapObjectsView` as a map page element with place `always`.
 */
import type { MapPageElement } from '../map_page_element'
import { MapObjectsView } from './map_objects'

export const mapPageElements: readonly MapPageElement[] = [
  { place: 'always', key: 'markers, lines and areas', Content: MapObjectsView },
]
