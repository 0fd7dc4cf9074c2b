import { BehaviorSubject, type Subscription } from 'rxjs'
import { reportFault } from '../../kernel/faults'
import type { Value } from '../../kernel/state'
import { isOnEarth, type LocationCoordinates } from '../../models/location_coordinates'
import { sameValue } from '../../utils/same_value'
import { FeatureSource, toFeature } from '../engine/feature_source'
import type { HeatMapConeModel } from '../heat_map_utils'
import { MapFactory } from '../map_factory'
import type { MapTap } from '../map_view'
import { coneParts, coneZoom, drawConePart, growthAt } from './heat_map_cones'
import { heatMapLayers, offerHeatMapImages } from './heat_map_layers'

/** What one camera has seen, by direction. */
export interface HeatMapModel extends LocationCoordinates {
  readonly id: string
  readonly cones: readonly HeatMapConeModel[]
  /** How far the camera sees, in feet. */
  readonly radius: number
}

/** A camera as the map shows it now. */
export interface RenderedHeatMap {
  readonly item: HeatMapModel
  /** Its share of all that is on the screen. */
  readonly ratio: number
  /** The same for cameras that stand together as one point, empty for one that stands alone. */
  readonly clusterId: string
}

interface Point extends LocationCoordinates {
  readonly id: string
  readonly ratio: number
  readonly value: number
}

const drawPoint = ({ id, lon, lat, ratio, value }: Point) =>
  toFeature(id, { type: 'Point', coordinates: [lon, lat] }, { ratio, value })

export const totalOf = ({ cones }: Pick<HeatMapModel, 'cones'>) => cones.reduce((sum, { value }) => sum + value, 0)

/** How much each camera has seen, and where it came from. Colours tell the shares of what is on the screen. */
export class HeatMapFactory extends MapFactory {
  /** Gets all cameras that stand at the tapped point. */
  onHeatMapTap: ((items: readonly HeatMapModel[]) => void) | undefined
  readonly #points = new FeatureSource(drawPoint, {
    cluster: true,
    clusterRadius: 50,
    clusterProperties: { ratio: ['+', ['get', 'ratio']], value: ['+', ['get', 'value']] },
  })
  readonly #selection = new FeatureSource(drawPoint)
  readonly #cones = new FeatureSource(drawConePart)
  readonly #rendered = new BehaviorSubject<readonly RenderedHeatMap[]>([])
  /** For lists that tell of what the map shows. */
  readonly rendered: Value<readonly RenderedHeatMap[]> = this.#rendered
  readonly #moves: Subscription
  #items: ReadonlyMap<string, HeatMapModel> = new Map()
  #selectedId: string | undefined

  constructor(...base: ConstructorParameters<typeof MapFactory>) {
    super(...base)
    offerHeatMapImages(this.view.images)
    this.view.scene.draw('heat map', {
      floor: 'heat map',
      sources: {
        heat_map_source: this.#points,
        heat_map_selection_source: this.#selection,
        heat_map_cone_source: this.#cones,
      },
      layers: heatMapLayers,
    })
    this.#moves = this.view.cameraState.subscribe(({ zoom }) => zoom >= coneZoom && this.#showCones())
    this.#moves.add(this.view.settled.subscribe(() => void this.#read()))
  }

  setHeatMaps(items: readonly HeatMapModel[]): void {
    this.#items = new Map(items.filter(isOnEarth).map(item => [item.id, item]))
    this.#rendered.next(this.#rendered.value.filter(({ item }) => this.#items.get(item.id) === item))
    this.#showPoints()
  }

  select(id: string | undefined): void {
    this.#selectedId = id
    const point = id === undefined ? undefined : this.#points.find(id)
    this.#selection.show(point ? [point] : [])
  }

  #showPoints(): void {
    const ratios = new Map(this.#rendered.value.map(({ item, ratio }) => [item.id, ratio]))
    const points = [...this.#items.values()].map(item => {
      const value = totalOf(item)
      return { id: item.id, lon: item.lon, lat: item.lat, value, ratio: ratios.get(item.id) ?? (value > 0 ? 0.1 : 0) }
    })
    this.#points.show(points)
    this.select(this.#selectedId)
    this.#showCones()
  }

  /** Only of cameras that stand alone, and to scale when the map is close. */
  #showCones(): void {
    const { zoom } = this.view.cameraState.value
    const alone = this.#rendered.value.filter(({ clusterId }) => clusterId === '')
    const growth = growthAt(zoom, this.view.metersPerPixel)
    this.#cones.show(alone.flatMap(({ item, ratio }) => coneParts(item, ratio, growth)))
  }

  /** Sees what the map shows, and compares only that. */
  async #read(): Promise<void> {
    if (this.#items.size === 0) return
    try {
      const points = this.view.renderedFeatures(['heat_map_layer'])
      const found = await Promise.all(
        points.map(async point => {
          const clusterId = point.properties.cluster ? String(point.properties.cluster_id) : ''
          return (await this.#itemsOf(point)).map(item => ({ item, clusterId }))
        }),
      )
      const seen = found.flat()
      const total = seen.reduce((sum, { item }) => sum + totalOf(item), 0)
      const rendered = seen.map(each => ({ ...each, ratio: total > 0 ? totalOf(each.item) / total : 0 }))
      if (sameValue(rendered, this.#rendered.value)) return
      this.#rendered.next(rendered)
      this.#showPoints()
    } catch (error) {
      reportFault('heat map', error)
    }
  }

  async #itemsOf(point: Parameters<MapFactory['view']['clusterLeaves']>[1]): Promise<HeatMapModel[]> {
    const leaves = point.properties.cluster ? await this.view.clusterLeaves('heat_map_source', point) : [point]
    return leaves.flatMap(({ properties }) => this.#items.get(String(properties?.id)) ?? [])
  }

  override async onTap(tap: MapTap): Promise<boolean> {
    const [nearest] = this.view.featuresFor(tap, ['heat_map_layer'])
    if (!nearest || !this.onHeatMapTap) return false
    this.onHeatMapTap(await this.#itemsOf(nearest))
    return true
  }

  override dispose(): void {
    this.#moves.unsubscribe()
  }
}
