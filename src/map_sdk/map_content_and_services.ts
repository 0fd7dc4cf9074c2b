import type { CommonMapStyles } from './engine/base_style'
import type { MapServiceConfig } from './engine/map_services'

/** Kinds of content that can be added to a map. */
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

/** A hex color, as text or as an RGB number. */
export type HexColorStringOrNumber = string | number

export interface MapContentDisplayOptions {
  /** Overlays with a higher order lie above the others and get taps first. */
  readonly order?: number
  readonly opacity?: number
  readonly minZoom?: number
  readonly maxZoom?: number
  /**
   * For vector overlays: IDs of the layers to show. A source ID with a period at its end, such as `composite.`,
   * stands for all layers of this source.
   */
  readonly visible_layers?: readonly string[]
  readonly hidden_layers?: readonly string[]
  /** Whether pins close together are merged into one with a number. Default: true. */
  readonly areClustersEnabled?: boolean
  /** Which of several overlapping shapes is on top: the newest (`none`) or the smallest (`weight`). */
  readonly sort_objects_events_key?: 'none' | 'weight'
  readonly 'hillshade-exaggeration'?: number
  readonly 'hillshade-illumination-direction'?: number
  readonly 'hillshade-illumination-anchor'?: string
  readonly 'hillshade-accent-color'?: HexColorStringOrNumber
  readonly 'hillshade-highlight-color'?: HexColorStringOrNumber
  readonly 'hillshade-shadow-color'?: HexColorStringOrNumber
}

export interface FeatureConfigModel {
  readonly type: FeatureType
  /** Distinguishes several features of one type. */
  readonly name?: string
  /** URL of a style, or URL template of tiles. */
  readonly url?: string | undefined
  /** URL of the service that returns details of a tapped place. */
  readonly infoUrl?: string | undefined
  readonly properties?: MapContentDisplayOptions
}

/** The services that a map loads its data from, and the features that it can show. */
export interface MapConfigModel {
  readonly services: MapServiceConfig
  readonly features: readonly FeatureConfigModel[]
}

/** Map styles that the user can choose. `monthlySatellite` and `lidar` are overlays over another style. */
export type MapStyleType = CommonMapStyles | 'hunting' | 'public' | 'private' | 'monthlySatellite' | 'lidar'
