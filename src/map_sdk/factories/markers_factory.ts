import type { LayerSpecification } from 'maplibre-gl'
import type { LocationCoordinates } from '../../models/location_coordinates'
import { FeatureSource, toFeature } from '../engine/feature_source'
import { paintImage } from '../engine/style_images'
import { MapFactory, type MapTap } from '../map_factory'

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
export type IconAnchor =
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
  readonly #layerId = this.name === undefined ? 'markers' : `markers_${this.name}`
  #markers: ReadonlyMap<string, MarkerModel> = new Map()

  constructor(...base: ConstructorParameters<typeof MapFactory>) {
    super(...base)
    const sources = { [this.#layerId]: this.#source }
    this.view.scene.draw(this.#layerId, { floor: 'markers', sources, layers: [markerLayer(this.#layerId)] })
  }

  get markers(): readonly MarkerModel[] {
    return [...this.#markers.values()]
  }

  setMarkers(markers: readonly MarkerModel[]): void {
    this.#markers = new Map(markers.map(marker => [marker.id, marker]))
    for (const { icon } of markers) this.view.images.offer(icon.key, icon.draw)
    this.#source.show(
      markers.map(({ id, lon, lat, icon, iconAnchor = 'bottom', iconRotate = 0, zIndex = 0 }) => {
        return { id, lon, lat, icon: icon.key, anchor: iconAnchor, rotate: iconRotate, zIndex }
      }),
    )
  }

  override onTap({ screen }: MapTap): boolean {
    if (!this.onMarkerTap || this.ignoreTapEvents) return false
    const near = this.view.featuresNear(screen, [this.#layerId]).map(({ id }) => this.#markers.get(String(id)))
    const nearest = near.find(marker => marker && !marker.ignoreTapEvents)
    if (nearest) this.onMarkerTap(nearest)
    return nearest !== undefined
  }
}

const markerLayer = (id: string): LayerSpecification => ({
  id,
  type: 'symbol',
  source: id,
  layout: {
    'icon-image': ['get', 'icon'],
    'icon-anchor': ['get', 'anchor'],
    'icon-rotate': ['get', 'rotate'],
    'icon-allow-overlap': true,
    'icon-ignore-placement': true,
    'symbol-sort-key': ['get', 'zIndex'],
  },
})
