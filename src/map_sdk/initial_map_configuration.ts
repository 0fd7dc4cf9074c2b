import type { LocationCoordinates } from '../models/location_coordinates'
import type { MapTheme } from './engine/base_style'
import type { MapConfigModel, MapStyleType } from './map_content_and_services'

/** Configuration with which a page opens a map. */
export interface ConfigModel extends MapConfigModel {
  readonly point: LocationCoordinates
  readonly style: MapStyleType
  /** Colors of the map style `light`, which also has a dark version. Other styles ignore this. Default: light. */
  readonly theme?: MapTheme
}
