import type { LocationCoordinates } from '../models/location_coordinates'
import type { CommonMapStyles, MapTheme } from './engine/base_style'
import type { MapServices } from './engine/map_services'

/** What a map can have on it. */
export type FeatureType =
  | 'huntingLandsStyle'
  | 'privateLandsStyle'
  | 'publicLandsStyle'
  | 'commonOverlays'
  | 'weatherOverlay'
  | 'monthlySatelliteOverlay'
  | 'hillshadeOverlay'
  | 'polygon'
  | 'polyline'
  | 'markers'
  | 'cameras'
  | 'heatMap'
  | 'location'
  | 'drawing'

/** A colour comes as CSS text or as an RGB number. */
export type ColorSetting = string | number

export interface FeatureProperties {
  /** Overlays with a higher one lie above, and are asked first about a tap. */
  readonly order?: number
  readonly opacity?: number
  readonly minZoom?: number
  readonly maxZoom?: number
  /** Of a vector overlay: layer ids, or a source id with a full stop for all its layers. */
  readonly visible_layers?: readonly string[]
  readonly hidden_layers?: readonly string[]
  /** Pins close together become one with a number. On unless it says false. */
  readonly areClustersEnabled?: boolean
  /** What lies on top where shapes overlap: the newest, or the smallest (`weight`). */
  readonly sort_objects_events_key?: 'none' | 'weight'
  readonly 'hillshade-exaggeration'?: number
  readonly 'hillshade-illumination-direction'?: number
  readonly 'hillshade-illumination-anchor'?: string
  readonly 'hillshade-accent-color'?: ColorSetting
  readonly 'hillshade-highlight-color'?: ColorSetting
  readonly 'hillshade-shadow-color'?: ColorSetting
}

export interface FeatureConfigModel {
  readonly type: FeatureType
  /** Tells several features of a type apart. */
  readonly name?: string
  /** A style, or the address of its tiles. */
  readonly url?: string | undefined
  /** Who answers what lies under a tap. */
  readonly infoUrl?: string | undefined
  readonly properties?: FeatureProperties
}

/** Where a map's data comes from and what it can have on it. */
export interface MapConfigModel {
  readonly services: MapServices
  readonly features: readonly FeatureConfigModel[]
}

/** What the user can choose as the map. The last two show something over a plain one. */
export type MapStyleType = CommonMapStyles | 'hunting' | 'public' | 'private' | 'monthlySatellite' | 'lidar'

/** A map as a page opens it. */
export interface ConfigModel extends MapConfigModel {
  readonly point: LocationCoordinates
  readonly style: MapStyleType
  /** Of the style `light`; light by default. */
  readonly theme?: MapTheme
}
