import type { LayerSpecification } from 'maplibre-gl'
import { isValidCoordinatePair, type LocationCoordinates } from '../../models/location_coordinates'
import { createGeoJsonFeature, GeoJsonMapSource } from '../engine/feature_source'
import { createCanvasImageData } from '../engine/map_icon_registry'
import { MapFactory } from '../map_factory'
import type { MapTap } from '../map_view'

/** A marker's image. Markers with the same key share it. It is drawn when the map needs it. */
export interface MarkerIconSource {
  readonly key: string
  /** Returns an image with three pixels per CSS pixel. */
  readonly draw: () => ImageData | ImageBitmap | Promise<ImageData | ImageBitmap>
}

export const createCircleMarkerIcon = (color: string, radius: number): MarkerIconSource => ({
  key: `circle_${color}_${radius}`,
  draw: () =>
    createCanvasImageData(radius * 2, radius * 2, canvas => {
      canvas.fillStyle = color
      canvas.arc(radius, radius, radius, 0, 2 * Math.PI)
      canvas.fill()
    }),
})

/** The point of the image that is placed on the marker's coordinates. */
type IconAnchor =
  'center' | 'left' | 'right' | 'top' | 'bottom' | 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right'

export interface MapMarkerModel extends LocationCoordinates {
  readonly id: string
  readonly icon: MarkerIconSource
  readonly iconAnchor?: IconAnchor
  /** Rotation of the image in degrees. */
  readonly iconRotate?: number
  /** Markers with a higher number lie above the others. */
  readonly zIndex?: number
  readonly ignoreTapEvents?: boolean
}

interface DrawnMarker extends LocationCoordinates {
  readonly id: string
  readonly icon: string
  readonly anchor: IconAnchor
  readonly rotate: number
  readonly zIndex: number
}

const drawMarker = ({ id, lon, lat, ...properties }: DrawnMarker) =>
  createGeoJsonFeature(id, { type: 'Point', coordinates: [lon, lat] }, properties)

/** Shows markers: images at given coordinates. */
export class MarkersFactory extends MapFactory {
  onMarkerTap: ((marker: MapMarkerModel) => void) | undefined
  /** Lets all taps through, for example while the user places something else. */
  ignoreTapEvents = false
  readonly #source = new GeoJsonMapSource(drawMarker)
  readonly #name = this.name === undefined ? 'markers' : `markers_${this.name}`
  #layerIds: readonly string[] = []
  #markers: ReadonlyMap<string, MapMarkerModel> = new Map()

  get markers(): readonly MapMarkerModel[] {
    return [...this.#markers.values()]
  }

  setMarkers(markers: readonly MapMarkerModel[]): void {
    const valid = markers.filter(isValidCoordinatePair)
    this.#markers = new Map(valid.map(marker => [marker.id, marker]))
    for (const { icon } of valid) this.view.images.register(icon.key, icon.draw)
    this.#draw([...new Set(valid.map(({ zIndex = 0 }) => zIndex))].sort((a, b) => a - b))
    this.#source.show(
      valid.map(({ id, lon, lat, icon, iconAnchor = 'bottom', iconRotate = 0, zIndex = 0 }) => {
        return { id, lon, lat, icon: icon.key, anchor: iconAnchor, rotate: iconRotate, zIndex }
      }),
    )
  }

  /** Draws one layer for each z-index. Within a layer, markers further south are in front. */
  #draw(zIndexes: readonly number[]): void {
    const layers = zIndexes.map(zIndex => markerLayer(this.#name, zIndex))
    this.#layerIds = layers.map(({ id }) => id)
    this.view.scene.draw(this.#name, { level: 'markers', sources: { [this.#name]: this.#source }, layers })
  }

  override onTap(tap: MapTap): boolean {
    if (!this.onMarkerTap || this.ignoreTapEvents) return false
    const hit = this.view.featuresFor(tap, this.#layerIds).map(({ id }) => this.#markers.get(String(id)))
    const tapped = hit.find(marker => marker && !marker.ignoreTapEvents)
    if (tapped) this.onMarkerTap(tapped)
    return tapped !== undefined
  }
}

const markerLayer = (source: string, zIndex: number): LayerSpecification => ({
  id: `${source}_${zIndex}`,
  type: 'symbol',
  source,
  filter: ['==', ['get', 'zIndex'], zIndex],
  layout: {
    'icon-image': ['get', 'icon'],
    'icon-anchor': ['get', 'anchor'],
    'icon-rotate': ['get', 'rotate'],
    // Markers are small at low zooms, where hundreds of them would hide the map.
    'icon-size': ['interpolate', ['linear'], ['zoom'], 11, 0.33, 15, 1],
    'icon-allow-overlap': true,
    'icon-ignore-placement': true,
    'symbol-z-order': 'viewport-y',
  },
})
