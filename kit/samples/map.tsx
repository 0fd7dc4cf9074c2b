/*
 * Opens a map with sample objects and reports each tap on it as text. Once the map is ready, it is
 * filled, gets its listeners and only then goes into state, which brings up the buttons for
 * styles, rain and drawing. A started drawing is kept in state too, where undo and the display of
 * measures find it. Features are looked up by their factory class and may be missing, so each use
 * allows for undefined.
 */
import { useState } from 'react'
import { mapStyles } from '../../src/features/map/map_layers'
import { useObservableValue } from '../../src/kernel/state'
import { CameraFactory } from '../../src/map_sdk/drawing/camera_factory'
import { HeatMapFactory } from '../../src/map_sdk/drawing/heat_map_factory'
import { HuntingLandsStyleFactory, PublicLandsStyleFactory } from '../../src/map_sdk/drawing/land_style_factory'
import { MarkersFactory } from '../../src/map_sdk/drawing/markers_factory'
import { MonthlySatelliteOverlayFactory } from '../../src/map_sdk/drawing/monthly_satellite_overlay_factory'
import { PolygonFactory } from '../../src/map_sdk/drawing/polygon_factory'
import { PolylineFactory } from '../../src/map_sdk/drawing/polyline_factory'
import { PrivateLandsStyleFactory } from '../../src/map_sdk/drawing/private_lands_style_factory'
import { DrawingFactory } from '../../src/map_sdk/drawing/user_drawing_gestures'
import type { DrawingManager } from '../../src/map_sdk/drawing/user_drawing_manager'
import { WeatherOverlayFactory } from '../../src/map_sdk/drawing/weather_overlay_factory'
import type { MapStyleType } from '../../src/map_sdk/map_content_and_services'
import type { MapController } from '../../src/map_sdk/map_controller'
import { MapWidget } from '../../src/map_sdk/map_widget'
import { configuration, fill } from '../sample_map'
import styles from './map.module.css'

export const title = 'Map'

/**
 * The three kinds of land have the same tap handler and lookup, so one helper can serve them all.
 */
type Land = HuntingLandsStyleFactory | PublicLandsStyleFactory | PrivateLandsStyleFactory

const choices: readonly MapStyleType[] = [...mapStyles, 'none']

/** A map with all kinds of objects. A tap on one shows its ID. */
export default function MapSample() {
  const [map, setMap] = useState<MapController>()
  const [message, showMessage] = useState('Tap something.')
  // Undefined until a drawing starts, which hides the measures and makes undo do nothing. A new
  // drawing takes the place of the previous one here.
  const [drawing, setDrawing] = useState<DrawingManager>()

  // Runs when the widget hands over its controller. Storing it comes last, so the buttons can't
  // act on a map that is still without objects and listeners.
  const open = (opened: MapController) => {
    fill(opened)
    listen(opened, showMessage)
    setMap(opened)
    // Makes the controller reachable as "map" in the browser console.
    Object.assign(globalThis, { map: opened })
  }

  return (
    <div className={styles.sample}>
      <MapWidget configuration={configuration} onMapReady={open}>
        {drawing && <Measures drawing={drawing} />}
      </MapWidget>
      {map && (
        <div className={styles.choices}>
          {choices.map(style => (
            <button key={style} type="button" onClick={() => choose(map, style)}>
              {style}
            </button>
          ))}
          <button type="button" onClick={() => toggleRain(map)}>
            rain
          </button>
          <button type="button" onClick={() => setDrawing(draw(map, 'polygon'))}>
            draw an area
          </button>
          <button type="button" onClick={() => setDrawing(draw(map, 'polyline'))}>
            draw a line
          </button>
          <button type="button" onClick={() => drawing?.undo()}>
            undo
          </button>
        </div>
      )}
      <p className={styles.said}>{message}</p>
    </div>
  )
}

/**
 * Connects every kind of tap to the message line. Handlers are plain properties, so setting one
 * replaces the handler that was there.
 */
function listen(map: MapController, showMessage: (text: string) => void): void {
  // Pairs each factory with the name of its handler property. These four all report an object with
  // an ID, which is why one loop can do for them.
  const listeners = [
    [map.getFeature(CameraFactory), 'onCameraTap'],
    [map.getFeature(MarkersFactory), 'onMarkerTap'],
    [map.getFeature(PolylineFactory), 'onLineTap'],
    [map.getFeature(PolygonFactory), 'onPolygonTap'],
  ] as const
  for (const [factory, event] of listeners) {
    // For a missing factory the handler lands on a throwaway object and nothing happens.
    // Object.assign doesn't check the property name against the factory, so a misspelt event
    // compiles and simply never fires.
    Object.assign(factory ?? {}, { [event]: ({ id }: { readonly id: string }) => showMessage(id) })
  }
  // The information arrives later than the tap, so the message changes only after the lookup. It
  // is cut to 200 characters to keep the line short.
  const showInfoOnTap = (land: Land | undefined) => {
    if (land) land.onLandTap = async point => showMessage(JSON.stringify(await land.getInfo(point)).slice(0, 200))
  }
  showInfoOnTap(map.getFeature(HuntingLandsStyleFactory))
  showInfoOnTap(map.getFeature(PublicLandsStyleFactory))
  showInfoOnTap(map.getFeature(PrivateLandsStyleFactory))
  const heatMap = map.getFeature(HeatMapFactory)
  // One tap can hit several heat maps, so their IDs are joined, as in "quiet, very busy".
  if (heatMap) heatMap.onHeatMapTap = items => showMessage(items.map(({ id }) => id).join(', '))
  // Five decimals are about a metre of latitude; 34.65 is shown as "34.65000".
  map.onMapTap = ({ lat, lon }) => showMessage(`${lat.toFixed(5)}, ${lon.toFixed(5)}`)
}

/**
 * Changes the style without waiting for it. The satellite overlay needs a month besides the style,
 * so it is set for that one style and hidden for every other.
 */
function choose(map: MapController, style: MapStyleType): void {
  void map.applyStyle(style)
  const months = map.getFeature(MonthlySatelliteOverlayFactory)
  if (style === 'monthlySatellite') months?.setMonth({ year: 2025, month: 1 })
  else months?.hide()
}

/**
 * Without the weather feature the condition is undefined, and the other branch then does nothing
 * either. Switching on passes an empty list of weather.
 */
function toggleRain(map: MapController): void {
  const weather = map.getFeature(WeatherOverlayFactory)
  if (weather?.isShown) weather.hide()
  else weather?.setWeather([])
}

/**
 * The fill is the line colour with an alpha of 55 in hexadecimal, 85 of 255, so a third of it
 * covers the map.
 */
const look = { lineColor: '#ff3312', lineWidth: 4, fillColor: '#ff331255' }

/**
 * Gives undefined when the map has no drawing feature; storing that removes the measures of an
 * earlier drawing.
 */
function draw(map: MapController, kind: 'polygon' | 'polyline'): DrawingManager | undefined {
  const factory = map.getFeature(DrawingFactory)
  return kind === 'polygon' ? factory?.startDrawing('polygon', look) : factory?.startDrawing('polyline', look)
}

function Measures({ drawing }: { readonly drawing: DrawingManager }) {
  // Called for its subscription, not its result: a change of the drawing renders this component
  // again, and the next line then reads fresh measures. Without it the numbers would stand still.
  useObservableValue(drawing.state)
  // For a crossing outline neither number is shown. Otherwise both are rounded, so 1234.6 appears
  // as "1235 m".
  const { length, area, isSelfCrossing } = drawing.measures
  return (
    <p className={styles.measures}>
      {isSelfCrossing ? 'The outline crosses itself.' : `${Math.round(length)} m, ${Math.round(area)} m²`}
    </p>
  )
}
