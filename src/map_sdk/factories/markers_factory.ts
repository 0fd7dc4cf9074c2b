import type { LayerSpecification } from 'maplibre-gl'
import { isOnEarth, type LocationCoordinates } from '../../models/location_coordinates'
import { FeatureSource, toFeature } from '../engine/feature_source'
import { paintImage } from '../engine/style_images'
import { MapFactory } from '../map_factory'
import type { MapTap } from '../map_view'

/** A marker's picture. It's made once for each key, when the map first shows it. */
export interface MarkerIconSource {
  readonly key: string
  /** Three pixels for each pixel of the page. */
  readonly draw: () => ImageData | ImageBitmap | Promise<ImageData | ImageBitmap>
}

export const circleIcon = (color: string, radius: number): MarkerIconSource => ({
  key: `circle_${color}_${radius}`,
  draw: () =>
    paintImage(radius * 2, radius * 2, canvas => {
      canvas.fillStyle = color
      canvas.arc(radius, radius, radius, 0, 2 * Math.PI)
      canvas.fill()
    }),
})

/** Which part of the picture stands on the place. */
type IconAnchor =
  'center' | 'left' | 'right' | 'top' | 'bottom' | 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right'

export interface MarkerModel extends LocationCoordinates {
  readonly id: string
  readonly icon: MarkerIconSource
  readonly iconAnchor?: IconAnchor
  /** In degrees. */
  readonly iconRotate?: number
  /** Higher ones lie above. */
  readonly zIndex?: number
  readonly ignoreTapEvents?: boolean
}

interface Drawn extends LocationCoordinates {
  readonly id: string
  readonly icon: string
  readonly anchor: IconAnchor
  readonly rotate: number
  readonly zIndex: number
}

const drawMarker = ({ id, lon, lat, ...properties }: Drawn) =>
  toFeature(id, { type: 'Point', coordinates: [lon, lat] }, properties)

/** What the user has marked: pictures that stand on a place. */
export class MarkersFactory extends MapFactory {
  onMarkerTap: ((marker: MarkerModel) => void) | undefined
  /** Lets all taps through, for example while the user places something else. */
  ignoreTapEvents = false
  readonly #source = new FeatureSource(drawMarker)
  readonly #name = this.name === undefined ? 'markers' : `markers_${this.name}`
  #layerIds: readonly string[] = []
  #markers: ReadonlyMap<string, MarkerModel> = new Map()

  get markers(): readonly MarkerModel[] {
    return [...this.#markers.values()]
  }

  setMarkers(markers: readonly MarkerModel[]): void {
    const placed = markers.filter(isOnEarth)
    this.#markers = new Map(placed.map(marker => [marker.id, marker]))
    for (const { icon } of placed) this.view.images.offer(icon.key, icon.draw)
    this.#draw([...new Set(placed.map(({ zIndex = 0 }) => zIndex))].sort((a, b) => a - b))
    this.#source.show(
      placed.map(({ id, lon, lat, icon, iconAnchor = 'bottom', iconRotate = 0, zIndex = 0 }) => {
        return { id, lon, lat, icon: icon.key, anchor: iconAnchor, rotate: iconRotate, zIndex }
      }),
    )
  }

  /** A layer for each height: within one, what stands further south lies in front, as it would on the ground. */
  #draw(heights: readonly number[]): void {
    const layers = heights.map(height => markerLayer(this.#name, height))
    this.#layerIds = layers.map(({ id }) => id)
    this.view.scene.draw(this.#name, { floor: 'markers', sources: { [this.#name]: this.#source }, layers })
  }

  override onTap(tap: MapTap): boolean {
    if (!this.onMarkerTap || this.ignoreTapEvents) return false
    const hit = this.view.featuresFor(tap, this.#layerIds).map(({ id }) => this.#markers.get(String(id)))
    const meant = hit.find(marker => marker && !marker.ignoreTapEvents)
    if (meant) this.onMarkerTap(meant)
    return meant !== undefined
  }
}

const markerLayer = (source: string, height: number): LayerSpecification => ({
  id: `${source}_${height}`,
  type: 'symbol',
  source,
  filter: ['==', ['get', 'zIndex'], height],
  layout: {
    'icon-image': ['get', 'icon'],
    'icon-anchor': ['get', 'anchor'],
    'icon-rotate': ['get', 'rotate'],
    // Far out, hundreds of them would hide the land.
    'icon-size': ['interpolate', ['linear'], ['zoom'], 11, 0.33, 15, 1],
    'icon-allow-overlap': true,
    'icon-ignore-placement': true,
    'symbol-z-order': 'viewport-y',
  },
})
