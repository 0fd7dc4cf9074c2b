import { distance } from '@turf/turf'
import type { Feature } from 'geojson'
import { type GeoJSONSource, LngLatBounds, type MapGeoJSONFeature, Map as MapLibre, setWorkerUrl } from 'maplibre-gl'
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?url'
import 'maplibre-gl/dist/maplibre-gl.css'
import { BehaviorSubject, firstValueFrom, fromEvent, type Observable, race, Subject, timer } from 'rxjs'
import { reportFault } from '../kernel/faults'
import type { Value } from '../kernel/state'
import { isSameAs, type LocationCoordinates } from '../models/location_coordinates'
import { BaseMap } from './engine/base_map'
import { type MapServices, resolveAddress } from './engine/map_services'
import { Scene } from './engine/scene'
import { StyleImages } from './engine/style_images'
import { positionOf } from './geometry/measurer'
import { metersPerPixel } from './geometry/nearness'
import { offerWorldTiles } from './world/world_tiles'

// Its own guess of the address is wrong in a built app.
setWorkerUrl(workerUrl)
offerWorldTiles()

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
  readonly #map: MapLibre
  readonly #zoomRanges = new Map<string, ZoomRange>()

  constructor(
    container: HTMLElement,
    point: LocationCoordinates,
    readonly services: MapServices,
  ) {
    const map = new MapLibre({
      container,
      center: [point.lon, point.lat],
      zoom: startZoom,
      ...widest,
      attributionControl: { compact: true },
      fadeDuration: 150,
      transformRequest: url => ({ url: resolveAddress(url, services) }),
    })
    this.#map = map
    this.scene.attach(map)
    this.images.attach(map)
    this.base = new BaseMap(map, this.scene, services)
    const cameraState = new BehaviorSubject(cameraOf(map))
    const taps = new Subject<ScreenPoint>()
    this.cameraState = cameraState
    this.taps = taps
    map.on('move', () => cameraState.next(cameraOf(map)))
    map.on('click', ({ point: { x, y } }) => taps.next({ x, y }))
    map.on('error', ({ error }) => reportFault('map', withoutAddress(error)))
  }

  moveCamera({ point, zoom, bearing, topPadding, leftPadding, bottomPadding, isAnimated = false }: CameraMove): void {
    const sides = Object.entries({ top: topPadding, left: leftPadding, bottom: bottomPadding })
    const padding = Object.fromEntries(sides.filter(([, px]) => px !== undefined))
    this.#map.easeTo({
      ...(point && { center: [point.lon, point.lat] }),
      ...(zoom !== undefined && { zoom }),
      ...(bearing !== undefined && { bearing }),
      ...(Object.keys(padding).length > 0 && { padding: { ...this.#map.getPadding(), ...padding } }),
      animate: isAnimated,
    })
  }

  /** Shows all these points with some air around them. */
  fitToPoints(points: readonly LocationCoordinates[], padding = 24): void {
    const camera = points.length > 0 && this.#map.cameraForBounds(boundsOf(points), { padding })
    if (camera) this.#map.jumpTo(camera)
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

  pointAt({ x, y }: ScreenPoint): LocationCoordinates {
    const { lng, lat } = this.#map.unproject([x, y])
    return { lon: lng, lat }
  }

  screenPointOf(point: LocationCoordinates): ScreenPoint {
    const { x, y } = this.#map.project([point.lon, point.lat])
    return { x, y }
  }

  /** All that these layers show right now. A feature on the seam of two tiles comes once. */
  renderedFeatures(layers: readonly string[], box?: [[number, number], [number, number]]): MapGeoJSONFeature[] {
    const known = layers.filter(id => this.#map.getLayer(id))
    if (known.length === 0) return []
    const found = this.#map.queryRenderedFeatures(box, { layers: known, validate: false })
    return [...new Map(found.map(feature => [feature.id ?? feature, feature])).values()]
  }

  /** What a finger at this place can mean, the nearest first. */
  featuresNear({ x, y }: ScreenPoint, layers: readonly string[]): MapGeoJSONFeature[] {
    const reach = touchPx / 2
    const found = this.renderedFeatures(layers, [
      [x - reach, y - reach],
      [x + reach, y + reach],
    ])
    const distanceTo = ({ geometry }: MapGeoJSONFeature) => {
      if (geometry.type !== 'Point') return 0
      const [lon = 0, lat = 0] = geometry.coordinates
      const at = this.screenPointOf({ lon, lat })
      return Math.hypot(at.x - x, at.y - y)
    }
    return found.sort((a, b) => distanceTo(a) - distanceTo(b))
  }

  async clusterLeaves(sourceId: string, cluster: MapGeoJSONFeature): Promise<Feature[]> {
    const source = this.#map.getSource<GeoJSONSource>(sourceId)
    return (await source?.getClusterLeaves(Number(cluster.properties.cluster_id), Number.MAX_SAFE_INTEGER, 0)) ?? []
  }

  /** Ends when all that was asked for is drawn, or after a while. */
  async whenDrawn(limitMs = 1000): Promise<void> {
    await firstValueFrom(race(fromEvent(this.#map, 'idle'), timer(limitMs)))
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

  /** The layer on which fingers land, for features that follow one. */
  get surface(): HTMLElement {
    return this.#map.getCanvasContainer()
  }

  dispose(): void {
    this.base.dispose()
    this.scene.detach()
    this.#map.remove()
  }
}

const set = (handler: { enable(): void; disable(): void }, isOn: boolean) =>
  isOn ? handler.enable() : handler.disable()

function cameraOf(map: MapLibre): CameraStateModel {
  const { lng, lat } = map.getCenter()
  return { center: { lon: lng, lat }, zoom: map.getZoom(), bearing: map.getBearing() }
}

const boundsOf = (points: readonly LocationCoordinates[]) =>
  points.reduce((bounds, { lon, lat }) => bounds.extend([lon, lat]), new LngLatBounds())

/** What goes wrong is logged, and addresses carry keys. */
const withoutAddress = (error: { readonly message: string }) =>
  new Error(error.message.replace(/(https?:\/\/[^/\s]+)\S*/g, '$1/…'))
