import '../../src/theme/base.css'
import { createRoot } from 'react-dom/client'
import { reportedErrorStream } from '../../src/kernel/error_reporting'
import { CameraFactory } from '../../src/map_sdk/drawing/camera_factory'
import { HeatMapFactory } from '../../src/map_sdk/drawing/heat_map_factory'
import { MarkersFactory } from '../../src/map_sdk/drawing/markers_factory'
import { PolygonFactory } from '../../src/map_sdk/drawing/polygon_factory'
import { PolylineFactory } from '../../src/map_sdk/drawing/polyline_factory'
import { PrivateLandsStyleFactory } from '../../src/map_sdk/drawing/private_lands_style_factory'
import { DrawingFactory } from '../../src/map_sdk/drawing/user_drawing_gestures'
import { WeatherOverlayFactory } from '../../src/map_sdk/drawing/weather_overlay_factory'
import { mapServiceResponses } from '../../src/map_sdk/engine/map_service_response_cache'
import type { ConfigModel } from '../../src/map_sdk/initial_map_configuration'
import type { MapController } from '../../src/map_sdk/map_controller'
import { MapWidget } from '../../src/map_sdk/map_widget'
import { applyThemeColors } from '../../src/theme/colors'
import { configuration, fill } from '../sample_map'
import { fillToTheBrim } from './many_map_objects'

/** A page that only contains a map, for end-to-end tests and benchmarks. They access it through `window.page`. */
const root = createRoot(document.getElementById('app') ?? document.body)
const reportedErrors: string[] = []
reportedErrorStream.subscribe(({ where, error }) => reportedErrors.push(`${where}: ${error}`))
applyThemeColors(document.documentElement)
mapServiceResponses.moveTo('map')

const page = {
  faults: reportedErrors,
  fill,
  fillToTheBrim,
  open: (changes: Partial<ConfigModel> = {}) =>
    new Promise<MapController>(resolve =>
      root.render(
        <div style={{ height: '100vh' }}>
          <MapWidget configuration={{ ...configuration, style: 'none', ...changes }} onMapReady={resolve} />
        </div>,
      ),
    ),
  close: () => root.render(null),
  featuresOf: (map: MapController) => ({
    cameras: required(map.getFeature(CameraFactory)),
    heatMap: required(map.getFeature(HeatMapFactory)),
    markers: required(map.getFeature(MarkersFactory)),
    lines: required(map.getFeature(PolylineFactory)),
    areas: required(map.getFeature(PolygonFactory)),
    drawing: required(map.getFeature(DrawingFactory)),
    weather: required(map.getFeature(WeatherOverlayFactory)),
    parcels: required(map.getFeature(PrivateLandsStyleFactory)),
  }),
}
export type MapPage = typeof page

function required<T>(factory: T | undefined): T {
  if (!factory) throw new Error('The map is missing a feature')
  return factory
}

Object.assign(globalThis, { page })
