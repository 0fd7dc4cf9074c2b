import type { Feature } from 'geojson'
import {
  AttributionControl,
  type GeoJSONSource,
  LngLatBounds,
  type MapGeoJSONFeature,
  Map as MapLibre,
  type PaddingOptions,
  setMaxParallelImageRequests,
  setWorkerUrl,
} from 'maplibre-gl'
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url'
import 'maplibre-gl/dist/maplibre-gl.css'
import {
  BehaviorSubject,
  debounceTime,
  defer,
  filter,
  firstValueFrom,
  fromEvent,
  merge,
  type Observable,
  Subject,
  switchMap,
  take,
  timer,
} from 'rxjs'
import { reportError } from '../kernel/error_reporting'
import type { ObservableValue } from '../kernel/state'
import type { LocationCoordinates } from '../models/location_coordinates'
import { isDeepEqual } from '../utils/is_deep_equal'
import { BaseMapStyleManager } from './engine/base_map_style_manager'
import { addDragGesture } from './engine/drag_gesture'
import { MapIconRegistry } from './engine/map_icon_registry'
import { MapLayerManager } from './engine/map_layer_manager'
import { MapNetworkRequestHandler, type MapTileRequestResult } from './engine/map_request_handler'
import type { MapServiceConfig } from './engine/map_services'
import { MapWorkerRestarter } from './engine/map_worker_restarter'
import { watchZoomGestures } from './engine/zoom_gestures'
import { metersPerPixel } from './geometry/distances'
import { mapWidgetTexts } from './map_widget_texts'
import { RestorableMapViewports } from './restorable_map_viewports'
import { colorSeaAfterWorldMapLoads } from './world/world_style'
import { registerWorldMapTileProtocol } from './world/world_tiles'

// The engine's default URL of its worker script is wrong in a built app.
setWorkerUrl(workerUrl)
registerWorldMapTileProtocol()
// Raises the engine's limit for parallel requests. Tiles that wait for a retry count as requests, and would otherwise
// block all others.
setMaxParallelImageRequests(200)

export interface MapViewport {
  readonly center: LocationCoordinates
  readonly zoom: number
  /** The direction that points up, in degrees clockwise from north. */
  readonly bearing: number
}

/**
 * A change of the visible part of the map. Omitted values stay as they are. Paddings are the areas that sheets cover.
 * The map is centered in the remaining area.
 */
export interface MapMoveOptions {
  readonly point?: LocationCoordinates | undefined
  readonly zoom?: number | undefined
  readonly bearing?: number | undefined
  readonly topPadding?: number | undefined
  readonly bottomPadding?: number | undefined
  readonly isAnimated?: boolean
}

export interface ScreenPoint {
  readonly x: number
  readonly y: number
}

export interface MapTap {
  readonly point: LocationCoordinates
  readonly screen: ScreenPoint
  /**
   * If true, pins and images may only handle the tap if they are directly under the finger. If nothing handles it, the
   * tap is passed on again with `false`, and pins and images near the finger may handle it, too.
   */
  readonly isExact: boolean
}

interface GesturesSettingsModel {
  /** Whether the user can rotate and tilt the map. */
  readonly rotate: boolean
  readonly scroll?: boolean
}

interface ZoomRange {
  readonly minZoom?: number | undefined
  readonly maxZoom?: number | undefined
}

export interface MapTileCoordinates {
  readonly x: number
  readonly y: number
  readonly z: number
}

const startZoom = 15
const defaultZoomRange = { minZoom: 0, maxZoom: 20 }
const contextReturnTimeoutMs = 4000
/** Size of the area that a finger covers. */
const touchPx = 44

/**
 * Wraps the map engine. Use this class to move the map, to change what is drawn on it, and to handle taps and
 * gestures.
 */
export class MapView {
  readonly scene = new MapLayerManager()
  readonly images = new MapIconRegistry()
  readonly base: BaseMapStyleManager
  readonly taps: Observable<ScreenPoint>
  readonly cameraState: ObservableValue<MapViewport>
  readonly zoomGestures: ReturnType<typeof watchZoomGestures>
  /**
   * Emits when the objects on the map can be queried: when everything is loaded, and also a second after each
   * movement, in case loading never ends.
   */
  readonly settled: Observable<unknown>
  readonly tileResults: Observable<MapTileRequestResult>
  readonly workers: MapWorkerRestarter
  /**
   * Emits if the phone has taken away the map's graphics context for good, as iPhones sometimes do in the background.
   * The map then stays gray. Usually the phone soon returns the context, and the engine draws the map again.
   */
  readonly contextLoss: Observable<unknown>
  readonly #map: MapLibre
  readonly #requests: MapNetworkRequestHandler
  readonly #zoomRanges = new Map<string, ZoomRange>()
  readonly #savedViews = new RestorableMapViewports<MapViewport>()
  #animationTarget: MapViewport | undefined
  /** Whether `moveCamera` is about to replace a running animation, whose padding then doesn't matter anymore. */
  #isStartingMove = false
  /**
   * Number of pixels on each side of the map that are covered by sheets. While the map moves, the map engine's own
   * padding can still be different.
   */
  #padding: Required<PaddingOptions> = { top: 0, right: 0, bottom: 0, left: 0 }

  constructor(
    container: HTMLElement,
    point: LocationCoordinates,
    readonly services: MapServiceConfig,
  ) {
    // The ground waits for the workers' script, because devices and markers need it.
    this.#requests = new MapNetworkRequestHandler(
      services,
      defer(() => this.workers.scriptSettled),
    )
    this.tileResults = this.#requests.tileResults
    const map = new MapLibre({
      container,
      center: [point.lon, point.lat],
      zoom: startZoom,
      ...defaultZoomRange,
      attributionControl: false,
      locale: { 'Map.Title': mapWidgetTexts.drawing },
      transformRequest: this.#requests.transform,
    })
    map.addControl(new AttributionControl({ compact: true }), 'bottom-left')
    this.#map = map
    colorSeaAfterWorldMapLoads(map)
    this.scene.attach(map)
    this.images.attach(map)
    this.base = new BaseMapStyleManager(map, this.scene, services, this.tileResults)
    this.workers = new MapWorkerRestarter(workerUrl, this.base.ready)
    this.contextLoss = merge(fromEvent(map, 'webglcontextlost'), fromEvent(document, 'visibilitychange')).pipe(
      // Start again when the user returns to the app, since phones only return the context then.
      switchMap(() => timer(contextReturnTimeoutMs)),
      filter(() => document.visibilityState === 'visible' && isContextLost(map)),
      take(1),
    )
    const cameraState = new BehaviorSubject(cameraOf(map))
    const taps = new Subject<ScreenPoint>()
    this.cameraState = cameraState
    this.zoomGestures = watchZoomGestures(map, () => cameraState.value)
    this.taps = taps
    this.settled = merge(fromEvent(map, 'idle'), cameraState.pipe(debounceTime(1000)))
    map.on('move', () => cameraState.next(cameraOf(map)))
    map.on('movestart', ({ originalEvent }) => originalEvent && this.#savedViews.clear())
    // When a mouse wheel moves the map, `movestart` may have no event.
    map.on('wheel', () => this.#savedViews.clear())
    map.on('moveend', () => {
      if (map.isMoving()) return
      this.#animationTarget = undefined
      if (!this.#isStartingMove) this.#applyPadding()
    })
    map.on('click', ({ point: { x, y } }) => taps.next({ x, y }))
    map.on('error', ({ error }) => reportError('map', shortenUrls(error)))
  }

  moveCamera({ point, zoom, bearing, topPadding, bottomPadding, isAnimated = false }: MapMoveOptions): void {
    const { top, bottom } = this.#padding
    this.#padding = { ...this.#padding, top: topPadding ?? top, bottom: bottomPadding ?? bottom }
    // This move interrupts a running animation. Where it changes nothing itself, it goes to the animation's target, which
    // the map would otherwise never reach.
    const from = this.destination
    const target = { center: point ?? from.center, zoom: zoom ?? from.zoom, bearing: bearing ?? from.bearing }
    this.#isStartingMove = true
    this.#map.easeTo({ ...target, padding: this.#padding, animate: isAnimated })
    this.#isStartingMove = false
    // Only an animation has a target. The map may also be moving under the user's fingers, and the next move would undo
    // their zoom. This has to come after `easeTo`, which ends the previous animation and thereby clears the target.
    this.#animationTarget = isAnimated && this.#map.isMoving() ? target : undefined
  }

  /**
   * Completes a change of the padding that the user has interrupted. Also adjusts the map's center, which depends on
   * the padding. Otherwise, the map would jump.
   */
  #applyPadding(): void {
    const { top, bottom } = this.#padding
    if (isDeepEqual(this.#map.getPadding(), this.#padding)) return
    const { width, height } = this.size
    const { lon, lat } = this.pointAt({ x: width / 2, y: (top + height - bottom) / 2 })
    this.#map.jumpTo({ center: [lon, lat], padding: this.#padding })
  }

  /** Resolves when the map isn't moving, so that the next move doesn't interrupt the user's gesture. */
  async waitUntilStill(): Promise<void> {
    if (!this.#map.isMoving()) return
    // If the user zooms with a mouse wheel at the limit, the map "moves" without a `moveend`.
    const mayBeStill = merge(fromEvent(this.#map, 'moveend'), this.settled)
    await firstValueFrom(mayBeStill.pipe(filter(() => !this.#map.isMoving())))
  }

  /** The current viewport or, during an animation, the one at its end. */
  get destination(): MapViewport {
    return this.#animationTarget ?? cameraOf(this.#map)
  }

  /** Moves the map temporarily, for example while a card is open. `moveBack` returns to the previous view. */
  moveTemporarily(reason: string, move: MapMoveOptions): void {
    this.#savedViews.save(reason, this.destination)
    this.moveCamera({ ...move, isAnimated: true })
  }

  /**
   * Moves the map back to where it was before `moveTemporarily`. Does nothing and returns false if the user has moved
   * the map since, or if a later temporary move hasn't ended.
   */
  moveBack(reason: string, overrides: MapMoveOptions = {}): boolean {
    const view = this.#savedViews.take(reason)
    if (view) this.moveCamera({ point: view.center, zoom: view.zoom, ...overrides, isAnimated: true })
    return view !== undefined
  }

  fitToPoints(points: readonly LocationCoordinates[], padding = 24): void {
    const camera = points.length > 0 && this.#map.cameraForBounds(boundsOf(points), { padding })
    if (camera) this.#map.jumpTo(camera)
  }

  /** Returns the zoom at which the map is `widthM` meters wide at this latitude. */
  zoomForWidth(widthM: number, latitude = this.cameraState.value.center.lat): number {
    return Math.log2((this.size.width * metersPerPixel(latitude, 0)) / widthM)
  }

  /** Ends the temporary move that `moveTemporarily` has started, but leaves the map where it is. */
  keepView(reason: string): void {
    this.#savedViews.take(reason)
  }

  /**
   * Returns the move that shows all points, with a margin around them, above a sheet that covers the bottom of the map.
   */
  moveToShow(points: readonly LocationCoordinates[], margin = 24, bottomPadding = 0): MapMoveOptions {
    const bounds = boundsOf(points)
    const { lng, lat } = bounds.getCenter()
    // Subtracts the current bottom padding, since the engine adds it again.
    const padding = {
      top: margin,
      left: margin,
      right: margin,
      bottom: margin + bottomPadding - (this.#map.getPadding().bottom ?? 0),
    }
    return { point: { lon: lng, lat }, zoom: this.#map.cameraForBounds(bounds, { padding })?.zoom, bottomPadding }
  }

  /** How many meters on the ground one pixel shows at the map's center. */
  get metersPerPixel(): number {
    const { center, zoom } = this.cameraState.value
    return metersPerPixel(center.lat, zoom)
  }

  /** Size of the map in pixels, including the parts that are covered by sheets. */
  get size(): { readonly width: number; readonly height: number } {
    const { clientWidth, clientHeight } = this.#map.getContainer()
    return { width: clientWidth, height: clientHeight }
  }

  pointAt({ x, y }: ScreenPoint): LocationCoordinates {
    const { lng, lat } = this.#map.unproject([x, y])
    return { lon: lng, lat }
  }

  screenPointOf(point: LocationCoordinates): ScreenPoint {
    const { x, y } = this.#map.project([point.lon, point.lat])
    return { x, y }
  }

  /**
   * Returns the objects that these layers show on the whole screen or, with `around`, near that point. An object that
   * spans several tiles is only returned once.
   */
  renderedFeatures(layers: readonly string[], around?: ScreenPoint, reach = 0): MapGeoJSONFeature[] {
    const existing = layers.filter(id => this.#map.getLayer(id))
    if (existing.length === 0) return []
    const options = { layers: existing, validate: false }
    const found = around
      ? this.#map.queryRenderedFeatures(boxAround(around, reach), options)
      : this.#map.queryRenderedFeatures(options)
    return [...new Map(found.map(feature => [feature.id ?? feature, feature])).values()]
  }

  /** Returns what a tap may refer to: what is directly under it or, for an inexact tap, everything near it. */
  featuresFor({ screen, isExact }: MapTap, layers: readonly string[]): MapGeoJSONFeature[] {
    return isExact ? this.renderedFeatures(layers, screen) : this.#featuresNear(screen, layers)
  }

  /** Returns the features near a point, the nearest one first. */
  #featuresNear(place: ScreenPoint, layers: readonly string[]): MapGeoJSONFeature[] {
    const distanceTo = ({ geometry }: MapGeoJSONFeature) => {
      if (geometry.type !== 'Point') return 0
      const [lon = 0, lat = 0] = geometry.coordinates
      const at = this.screenPointOf({ lon, lat })
      return Math.hypot(at.x - place.x, at.y - place.y)
    }
    return this.renderedFeatures(layers, place, touchPx / 2).sort((a, b) => distanceTo(a) - distanceTo(b))
  }

  async clusterLeaves(sourceId: string, cluster: MapGeoJSONFeature): Promise<Feature[]> {
    const source = this.#map.getSource<GeoJSONSource>(sourceId)
    return (await source?.getClusterLeaves(Number(cluster.properties.cluster_id), Number.MAX_SAFE_INTEGER, 0)) ?? []
  }

  /**
   * Limits the map's zoom while an overlay is shown. If there are several overlays, the zoom is limited to the range
   * that all of them support.
   */
  limitZoom(owner: string, range: ZoomRange | undefined): void {
    if (range) this.#zoomRanges.set(owner, range)
    else this.#zoomRanges.delete(owner)
    const ranges = [...this.#zoomRanges.values()]
    const minZoom = Math.max(defaultZoomRange.minZoom, ...ranges.map(each => each.minZoom ?? defaultZoomRange.minZoom))
    const maxZoom = Math.min(defaultZoomRange.maxZoom, ...ranges.map(each => each.maxZoom ?? defaultZoomRange.maxZoom))
    // Reset the minimum first: the map doesn't accept a maximum that is lower than the current minimum.
    this.#map.setMinZoom(defaultZoomRange.minZoom)
    this.#map.setMaxZoom(Math.max(minZoom, maxZoom))
    this.#map.setMinZoom(minZoom)
  }

  setGestures({ rotate, scroll = true }: GesturesSettingsModel): void {
    const { dragPan, dragRotate, touchZoomRotate, touchPitch } = this.#map
    for (const handler of [dragRotate, touchPitch]) setEnabled(handler, rotate)
    if (rotate) touchZoomRotate.enableRotation()
    else touchZoomRotate.disableRotation()
    setEnabled(dragPan, scroll)
  }

  /**
   * Sets whether a double tap zooms in. Turn this off if users may tap several times quickly, so that each tap is
   * handled.
   */
  setDoubleTapZoom(isOn: boolean): void {
    setEnabled(this.#map.doubleClickZoom, isOn)
  }

  /** Lets the user drag something on the map, with a long press or the mouse. */
  addDragGesture(startDrag: (at: ScreenPoint) => ((to: ScreenPoint) => void) | undefined): () => void {
    return addDragGesture(this.#map, startDrag)
  }

  /** Whether a source has loaded everything for the visible part of the map. */
  isLoaded(sourceId: string): boolean {
    return this.#map.getSource(sourceId) !== undefined && this.#map.isSourceLoaded(sourceId)
  }

  /** Requests tiles of a source again if they are still visible. */
  refreshTiles(sourceId: string, tiles: readonly MapTileCoordinates[]): void {
    if (this.#map.getSource(sourceId)) this.#map.refreshTiles(sourceId, [...tiles])
  }

  dispose(): void {
    this.base.dispose()
    this.scene.detach()
    this.workers.dispose()
    this.#map.remove()
    this.#requests.dispose()
  }
}

const setEnabled = (handler: { enable(): void; disable(): void }, isOn: boolean) =>
  isOn ? handler.enable() : handler.disable()

const isContextLost = (map: MapLibre) => map.getCanvas().getContext('webgl2')?.isContextLost() === true

function cameraOf(map: MapLibre): MapViewport {
  const { lng, lat } = map.getCenter()
  return { center: { lon: lng, lat }, zoom: map.getZoom(), bearing: map.getBearing() }
}

const boxAround = ({ x, y }: ScreenPoint, reach: number): [[number, number], [number, number]] => [
  [x - reach, y - reach],
  [x + reach, y + reach],
]

const boundsOf = (points: readonly LocationCoordinates[]) =>
  points.reduce((bounds, { lon, lat }) => bounds.extend([lon, lat]), new LngLatBounds())

/** Removes paths and queries of URLs from an error before it is logged, since they contain access keys. */
const shortenUrls = (error: { readonly message: string }) =>
  new Error(error.message.replace(/(https?:\/\/[^/\s]+)\S*/g, '$1/…'))
