import '../../src/theme/base.css'
import { createRoot } from 'react-dom/client'
import { faults } from '../../src/kernel/faults'
import { CameraFactory } from '../../src/map_sdk/factories/camera_factory'
import { DrawingFactory } from '../../src/map_sdk/factories/drawing_factory'
import { HeatMapFactory } from '../../src/map_sdk/factories/heat_map_factory'
import { MarkersFactory } from '../../src/map_sdk/factories/markers_factory'
import { PolygonFactory } from '../../src/map_sdk/factories/polygon_factory'
import { PolylineFactory } from '../../src/map_sdk/factories/polyline_factory'
import { PrivateLandsStyleFactory } from '../../src/map_sdk/factories/private_lands_style_factory'
import { WeatherOverlayFactory } from '../../src/map_sdk/factories/weather_overlay_factory'
import type { ConfigModel } from '../../src/map_sdk/map_configuration'
import type { MapController } from '../../src/map_sdk/map_controller'
import { MapWidget } from '../../src/map_sdk/map_widget'
import { applyColors } from '../../src/theme/colors'
import { configuration, fill } from '../map_things'
import { fillToTheBrim } from './full_map'

/** A page with nothing but a map, for journeys and measurements. They reach into it by `window.page`. */
const root = createRoot(document.getElementById('app') ?? document.body)
const seenFaults: string[] = []
faults.subscribe(({ where, error }) => seenFaults.push(`${where}: ${error}`))
applyColors(document.documentElement)

const page = {
  faults: seenFaults,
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
    cameras: need(map.getFeature(CameraFactory)),
    heatMap: need(map.getFeature(HeatMapFactory)),
    markers: need(map.getFeature(MarkersFactory)),
    lines: need(map.getFeature(PolylineFactory)),
    areas: need(map.getFeature(PolygonFactory)),
    drawing: need(map.getFeature(DrawingFactory)),
    weather: need(map.getFeature(WeatherOverlayFactory)),
    parcels: need(map.getFeature(PrivateLandsStyleFactory)),
  }),
}
export type MapPage = typeof page

function need<T>(factory: T | undefined): T {
  if (!factory) throw new Error('The map lacks a feature')
  return factory
}

Object.assign(globalThis, { page })
