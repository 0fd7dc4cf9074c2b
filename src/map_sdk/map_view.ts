import { distance } from '@turf/turf'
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
import { BehaviorSubject, debounceTime, fromEvent, merge, type Observable, Subject } from 'rxjs'
import { reportFault } from '../kernel/faults'
import type { Value } from '../kernel/state'
import { isSameAs, type LocationCoordinates } from '../models/location_coordinates'
import { sameValue } from '../utils/same_value'
import { BaseMap } from './engine/base_map'
import { EngineWorkers } from './engine/engine_workers'
import { onGrab } from './engine/grab'
import { type LandAnswer, MapRequests } from './engine/map_requests'
import type { MapServices } from './engine/map_services'
import { Scene } from './engine/scene'
import { StyleImages } from './engine/style_images'
import { positionOf } from './geometry/measurer'
import { metersPerPixel } from './geometry/nearness'
import { mapTexts } from './map_widget_texts'
import { WaysBack } from './ways_back'
import { fillSeas } from './world/world_style'
import { offerWorldTiles } from './world/world_tiles'

// Its own guess of the address is wrong in a built app.
setWorkerUrl(workerUrl)
offerWorldTiles()
// Pieces of land that wait for the signal would keep all others from coming.
setMaxParallelImageRequests(200)

export interface CameraStateModel {
  readonly center: LocationCoordinates
  readonly zoom: number
  /** The direction that points up, in degrees clockwise from north. */
  readonly bearing: number
}

/** What isn't given stays as it is. Paddings keep the centre clear of a sheet until they are given anew. */
export interface CameraMove {
  readonly point?: LocationCoordinates | undefined
  readonly zoom?: number | undefined
  readonly bearing?: number | undefined
  readonly topPadding?: number | undefined
  readonly leftPadding?: number | undefined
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
  /** Of pins and pictures only what lies under the finger is meant. When nobody takes the tap, it comes again without. */
  readonly isExact: boolean
}

export interface GesturesSettingsModel {
  readonly rotate: boolean
  readonly scroll: boolean
  readonly zoom: boolean
  readonly tilt: boolean
}

export interface ZoomRange {
  readonly minZoom?: number | undefined
  readonly maxZoom?: number | undefined
}

/** The column, row and zoom of a tile. */
export interface TilePlace {
  readonly x: number
  readonly y: number
  readonly z: number
}

const startZoom = 15
const widest = { minZoom: 0, maxZoom: 20 }
/** A finger covers this much. */
const touchPx = 44

/** The map as its features and pages see it: where it looks, what is drawn on it, and what lies under a finger. */
export class MapView {
  readonly scene = new Scene()
  readonly images = new StyleImages()
  readonly base: BaseMap
  readonly taps: Observable<ScreenPoint>
  readonly cameraState: Value<CameraStateModel>
  /** What features have drawn can be read back now. With a bad signal the map may never be complete. */
  readonly settled: Observable<unknown>
  /** How it goes with the pieces of land that the map asks for. */
  readonly answers: Observable<LandAnswer>
  readonly workers: EngineWorkers
  readonly #map: MapLibre
  readonly #requests: MapRequests
  readonly #zoomRanges = new Map<string, ZoomRange>()
  readonly #waysBack = new WaysBack<CameraStateModel>()
  /** Where the map is on its way to. */
  #aim: CameraStateModel | undefined
  /** What sheets cover of the map. Once a movement has ended, the map's own padding is the same. */
  #padding: Required<PaddingOptions> = { top: 0, right: 0, bottom: 0, left: 0 }

  constructor(
    container: HTMLElement,
    point: LocationCoordinates,
    readonly services: MapServices,
  ) {
    this.#requests = new MapRequests(services)
    this.answers = this.#requests.answers
    const map = new MapLibre({
      container,
      center: [point.lon, point.lat],
      zoom: startZoom,
      ...widest,
      attributionControl: false,
      locale: { 'Map.Title': mapTexts.drawing },
      transformRequest: this.#requests.transform,
    })
    map.addControl(new AttributionControl({ compact: true }), 'bottom-left')
    this.#map = map
    fillSeas(map)
    this.scene.attach(map)
    this.images.attach(map)
    this.base = new BaseMap(map, this.scene, services, this.answers)
    this.workers = new EngineWorkers(workerUrl, this.base.ready)
    const cameraState = new BehaviorSubject(cameraOf(map))
    const taps = new Subject<ScreenPoint>()
    this.cameraState = cameraState
    this.taps = taps
    this.settled = merge(fromEvent(map, 'idle'), cameraState.pipe(debounceTime(1000)))
    map.on('move', () => cameraState.next(cameraOf(map)))
    map.on('movestart', ({ originalEvent }) => originalEvent && this.#waysBack.forget())
    map.on('moveend', () => {
      if (map.isMoving()) return
      this.#aim = undefined
      this.#applyPadding()
    })
    map.on('click', ({ point: { x, y } }) => taps.next({ x, y }))
    map.on('error', ({ error }) => reportFault('map', withoutAddress(error)))
  }

  moveCamera({ point, zoom, bearing, topPadding, leftPadding, bottomPadding, isAnimated = false }: CameraMove): void {
    const sides = Object.entries({ top: topPadding, left: leftPadding, bottom: bottomPadding })
    this.#padding = { ...this.#padding, ...Object.fromEntries(sides.filter(([, px]) => px !== undefined)) }
    const from = this.destination
    const aim = { center: point ?? from.center, zoom: zoom ?? from.zoom, bearing: bearing ?? from.bearing }
    // Who is on the way to somewhere gets there all the same.
    const isOnTheWay = this.#aim !== undefined
    this.#map.easeTo({
      ...((point || isOnTheWay) && { center: [aim.center.lon, aim.center.lat] }),
      ...((zoom !== undefined || isOnTheWay) && { zoom: aim.zoom }),
      ...((bearing !== undefined || isOnTheWay) && { bearing: aim.bearing }),
      padding: this.#padding,
      animate: isAnimated,
    })
    // The move before has just ended with that.
    if (this.#map.isMoving()) this.#aim = aim
  }

  /**
   * Completes a change of the padding that the user has interrupted by moving the map. What the map shows stays in place;
   * only its centre moves to the middle of what is visible.
   */
  #applyPadding(): void {
    const { top, right, bottom, left } = this.#padding
    if (sameValue(this.#map.getPadding(), this.#padding)) return
    const { width, height } = this.size
    const { lon, lat } = this.pointAt({ x: (left + width - right) / 2, y: (top + height - bottom) / 2 })
    this.#map.jumpTo({ center: [lon, lat], padding: this.#padding })
  }

  /** What it shows, or will in a moment. */
  get destination(): CameraStateModel {
    return this.#aim ?? this.cameraState.value
  }

  /** Takes the map elsewhere for as long as there is a reason. `comeBack` ends it. */
  visit(reason: string, move: CameraMove): void {
    this.#waysBack.note(reason, this.destination)
    this.moveCamera({ ...move, isAnimated: true })
  }

  /** Goes back to where the map was before, unless the user has moved it since: then it stays, and this says so. */
  comeBack(reason: string, more: CameraMove = {}): boolean {
    const view = this.#waysBack.take(reason)
    if (view) this.moveCamera({ point: view.center, zoom: view.zoom, ...more, isAnimated: true })
    return view !== undefined
  }

  /** Shows all these points with some air around them. */
  fitToPoints(points: readonly LocationCoordinates[], padding = 24): void {
    const camera = points.length > 0 && this.#map.cameraForBounds(boundsOf(points), { padding })
    if (camera) this.#map.jumpTo(camera)
  }

  /** The zoom at which the map shows so many metres of this latitude from side to side. */
  zoomAtWidth(widthM: number, latitude = this.cameraState.value.center.lat): number {
    return Math.log2((this.size.width * metersPerPixel(latitude, 0)) / widthM)
  }

  /** What took the map here is over, and it stays all the same. */
  stay(reason: string): void {
    this.#waysBack.take(reason)
  }

  /** Where all these points are seen together, with some air around them, while a sheet covers the foot of the map. */
  viewOf(points: readonly LocationCoordinates[], air = 24, bottomPadding = 0): CameraMove {
    const bounds = boundsOf(points)
    const { lng, lat } = bounds.getCenter()
    // The engine adds what is covered now.
    const padding = {
      top: air,
      left: air,
      right: air,
      bottom: air + bottomPadding - (this.#map.getPadding().bottom ?? 0),
    }
    return { point: { lon: lng, lat }, zoom: this.#map.cameraForBounds(bounds, { padding })?.zoom, bottomPadding }
  }

  /** The zoom at which a point is just seen together with its nearest neighbour. */
  zoomToShowNearest(point: LocationCoordinates, others: readonly LocationCoordinates[]): number | undefined {
    const metresTo = (other: LocationCoordinates) => distance(positionOf(point), positionOf(other))
    const [nearest] = others.filter(other => !isSameAs(other, point, 5)).sort((a, b) => metresTo(a) - metresTo(b))
    return nearest && this.#map.cameraForBounds(boundsOf([point, nearest]))?.zoom
  }

  /** Ground metres under a pixel in the middle of the map. */
  get metersPerPixel(): number {
    const { center, zoom } = this.cameraState.value
    return metersPerPixel(center.lat, zoom)
  }

  /** In pixels, with what a sheet covers of it. */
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

  /** What these layers show on the screen, or around a place. A feature on the seam of two tiles comes once. */
  renderedFeatures(layers: readonly string[], around?: ScreenPoint, reach = 0): MapGeoJSONFeature[] {
    const known = layers.filter(id => this.#map.getLayer(id))
    if (known.length === 0) return []
    const options = { layers: known, validate: false }
    const found = around
      ? this.#map.queryRenderedFeatures(boxAround(around, reach), options)
      : this.#map.queryRenderedFeatures(options)
    return [...new Map(found.map(feature => [feature.id ?? feature, feature])).values()]
  }

  /** What lies exactly at this place, the highest first. */
  featuresAt(place: ScreenPoint, layers: readonly string[]): MapGeoJSONFeature[] {
    return this.renderedFeatures(layers, place)
  }

  /** What a tap is meant for: what lies under it, the highest first, or else what a finger may have missed. */
  featuresFor({ screen, isExact }: MapTap, layers: readonly string[]): MapGeoJSONFeature[] {
    return isExact ? this.featuresAt(screen, layers) : this.#featuresNear(screen, layers)
  }

  /** The nearest first. */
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

  /** Overlays know only some zooms. While several are shown, the map keeps to what all of them know. */
  limitZoom(owner: string, range: ZoomRange | undefined): void {
    if (range) this.#zoomRanges.set(owner, range)
    else this.#zoomRanges.delete(owner)
    const ranges = [...this.#zoomRanges.values()]
    const minZoom = Math.max(widest.minZoom, ...ranges.map(each => each.minZoom ?? widest.minZoom))
    const maxZoom = Math.min(widest.maxZoom, ...ranges.map(each => each.maxZoom ?? widest.maxZoom))
    // In between, the old and the new range may have nothing in common.
    this.#map.setMinZoom(widest.minZoom)
    this.#map.setMaxZoom(Math.max(minZoom, maxZoom))
    this.#map.setMinZoom(minZoom)
  }

  setGestures({ rotate, scroll, zoom, tilt }: Partial<GesturesSettingsModel>): void {
    const { dragPan, dragRotate, touchZoomRotate, touchPitch, scrollZoom, doubleClickZoom } = this.#map
    if (scroll !== undefined) set(dragPan, scroll)
    if (tilt !== undefined) set(touchPitch, tilt)
    if (zoom !== undefined) for (const handler of [touchZoomRotate, scrollZoom, doubleClickZoom]) set(handler, zoom)
    if (rotate !== undefined) {
      set(dragRotate, rotate)
      if (rotate) touchZoomRotate.enableRotation()
      else touchZoomRotate.disableRotation()
    }
  }

  /** Otherwise a second tap soon after the first zooms and is lost to whoever counts taps. */
  setDoubleTapZoom(isOn: boolean): void {
    set(this.#map.doubleClickZoom, isOn)
  }

  /** Lets a finger that rests on something move it instead of the map. See `engine/grab.ts`. */
  onGrab(grab: (at: ScreenPoint) => ((to: ScreenPoint) => void) | undefined): () => void {
    return onGrab(this.#map, grab)
  }

  /** Whether all that a source has for this part of the land is there. */
  isLoaded(sourceId: string): boolean {
    return this.#map.getSource(sourceId) !== undefined && this.#map.isSourceLoaded(sourceId)
  }

  /** Requests tiles of a source again if they are still in sight. */
  refreshTiles(sourceId: string, tiles: readonly TilePlace[]): void {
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

const set = (handler: { enable(): void; disable(): void }, isOn: boolean) =>
  isOn ? handler.enable() : handler.disable()

function cameraOf(map: MapLibre): CameraStateModel {
  const { lng, lat } = map.getCenter()
  return { center: { lon: lng, lat }, zoom: map.getZoom(), bearing: map.getBearing() }
}

const boxAround = ({ x, y }: ScreenPoint, reach: number): [[number, number], [number, number]] => [
  [x - reach, y - reach],
  [x + reach, y + reach],
]

const boundsOf = (points: readonly LocationCoordinates[]) =>
  points.reduce((bounds, { lon, lat }) => bounds.extend([lon, lat]), new LngLatBounds())

/** What goes wrong is logged, and addresses carry keys. */
const withoutAddress = (error: { readonly message: string }) =>
  new Error(error.message.replace(/(https?:\/\/[^/\s]+)\S*/g, '$1/…'))
