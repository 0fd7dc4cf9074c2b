import { CameraFactory } from './drawing/camera_factory'
import { CommonOverlaysFactory } from './drawing/common_overlays_factory'
import { HeatMapFactory } from './drawing/heat_map_factory'
import { HillshadeOverlayFactory } from './drawing/hillshade_overlay_factory'
import { HuntingLandsStyleFactory, PublicLandsStyleFactory } from './drawing/land_style_factory'
import { MarkersFactory } from './drawing/markers_factory'
import { MonthlySatelliteOverlayFactory } from './drawing/monthly_satellite_overlay_factory'
import { PolygonFactory } from './drawing/polygon_factory'
import { PolylineFactory } from './drawing/polyline_factory'
import { PrivateLandsStyleFactory } from './drawing/private_lands_style_factory'
import { DrawingFactory } from './drawing/user_drawing_gestures'
import { LocationFactory } from './drawing/user_location_factory'
import { WeatherOverlayFactory } from './drawing/weather_overlay_factory'
import type { FeatureConfigModel, FeatureType } from './map_content_and_services'
import type { MapFactory } from './map_factory'
import type { MapView } from './map_view'

interface Kind {
  /** Determines which object gets a tap first if several overlap: the one with the highest group. */
  readonly group: number
  readonly Factory: new (view: MapView, feature: FeatureConfigModel) => MapFactory
}

const kinds: Readonly<Record<FeatureType, Kind>> = {
  drawing: { group: 7, Factory: DrawingFactory },
  location: { group: 6, Factory: LocationFactory },
  cameras: { group: 5, Factory: CameraFactory },
  heatMap: { group: 5, Factory: HeatMapFactory },
  markers: { group: 5, Factory: MarkersFactory },
  polyline: { group: 4, Factory: PolylineFactory },
  polygon: { group: 3, Factory: PolygonFactory },
  hillshadeOverlay: { group: 2, Factory: HillshadeOverlayFactory },
  commonOverlays: { group: 1, Factory: CommonOverlaysFactory },
  weatherOverlay: { group: 1, Factory: WeatherOverlayFactory },
  monthlySatelliteOverlay: { group: 1, Factory: MonthlySatelliteOverlayFactory },
  huntingLandsStyle: { group: 0, Factory: HuntingLandsStyleFactory },
  publicLandsStyle: { group: 0, Factory: PublicLandsStyleFactory },
  privateLandsStyle: { group: 0, Factory: PrivateLandsStyleFactory },
}

/**
 * Creates a `MapFactory` for each configured feature, which draws the feature and handles taps on it. Returns them in
 * groups. Earlier groups get taps first.
 */
export function createMapFeatures(
  view: MapView,
  features: readonly FeatureConfigModel[],
): readonly (readonly MapFactory[])[] {
  const isFirst = ({ type, name }: FeatureConfigModel, index: number) =>
    features.findIndex(other => other.type === type && other.name === name) === index
  const orderOf = ({ properties }: FeatureConfigModel) => properties?.order ?? 1
  const sorted = features.filter(isFirst).sort((a, b) => orderOf(b) - orderOf(a))
  return [7, 6, 5, 4, 3, 2, 1, 0].map(group =>
    sorted
      .filter(({ type }) => kinds[type].group === group)
      .map(feature => new kinds[feature.type].Factory(view, feature)),
  )
}
