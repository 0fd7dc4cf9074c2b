import type {
  GeoJSONSource,
  LayerSpecification,
  Map as MapLibre,
  SourceSpecification,
  StyleSpecification,
} from 'maplibre-gl'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { GeoJsonMapSource } from './feature_source'
import { getMapFontFaces } from './fonts'

/** Drawing order of the map's features, lowest first. */
const levels = [
  'overlay',
  'vector overlay',
  'areas',
  'lines',
  'drawing',
  'markers',
  'location',
  'cameras',
  'heat map',
] as const

/** The sources and layers of one map feature, lowest layer first. Their IDs must be unique on the map. */
export interface LayerGroup {
  readonly level: (typeof levels)[number]
  /** Drawing order among the groups with the same `level`. A group with a higher number lies above the others. */
  readonly order?: number
  // biome-ignore lint/suspicious/noExplicitAny: each feature has its own type of items
  readonly sources: Readonly<Record<string, SourceSpecification | GeoJsonMapSource<any>>>
  readonly layers: readonly LayerSpecification[]
}

/**
 * Invisible layer between the base style and the app's own layers. If the map has this layer, the engine has loaded a
 * style.
 */
const anchorLayer: LayerSpecification = {
  id: 'first_overlay_layer',
  type: 'background',
  layout: { visibility: 'none' },
}

type Sources = LayerGroup['sources']

/** The layers of all map features, lowest first, and their sources. */
interface Composition {
  readonly layers: readonly LayerSpecification[]
  readonly sources: Sources
}

/**
 * Manages all layers that the app draws over the base style. Each kind of content, such as the heat map or the
 * markers, passes all of its layers at every change. This class then applies only the differences, keeps the layers
 * in order, and restores them after a change of style or a lost WebGL context.
 */
export class MapLayerManager {
  readonly #groups = new Map<string, LayerGroup>()
  /** The layers and sources that the engine has now. */
  #current: Composition = { layers: [], sources: {} }
  #map: MapLibre | undefined

  /** All layers that the app draws above the base style, lowest first. */
  get layers(): readonly LayerSpecification[] {
    return this.#current.layers
  }

  /** Whether the engine has loaded a style, and with it the app's layers. */
  get isOnMap(): boolean {
    return this.#map?.getLayer(anchorLayer.id) !== undefined
  }

  /** Adds the layers of a map feature, or replaces them if `name` already has layers. */
  draw(name: string, group: LayerGroup): void {
    this.#groups.set(name, group)
    for (const [id, source] of Object.entries(group.sources)) {
      if (!(source instanceof GeoJsonMapSource)) continue
      source.connect(
        () => this.#map?.getSource<GeoJSONSource>(id),
        () => this.#update(),
      )
    }
    this.#update()
  }

  erase(name: string): void {
    if (this.#groups.delete(name)) this.#update()
  }

  /** Returns the base style with the app's layers on top. */
  compose(base: StyleSpecification): StyleSpecification {
    this.#current = this.#composition()
    const sources = Object.entries(this.#current.sources).map(([id, source]) => [id, definitionOf(source)])
    return {
      ...base,
      'font-faces': getMapFontFaces(),
      sources: { ...base.sources, ...Object.fromEntries(sources) },
      layers: [...base.layers, anchorLayer, ...this.#current.layers],
    }
  }

  attach(map: MapLibre): void {
    this.#map = map
    map.on('style.load', () => {
      this.#update()
      for (const source of this.#featureSources()) source.resendIfOutdated()
    })
    map.on('webglcontextlost', () => {
      for (const source of this.#featureSources()) source.markOutdated()
    })
  }

  detach(): void {
    this.#map = undefined
  }

  #update(): void {
    const map = this.#map
    // Until a style is loaded, there are no layers to change. `compose` will add all of them to the style.
    if (!map || !this.isOnMap) return
    const previous = this.#current
    const next = this.#composition()
    this.#current = next

    const isStale = (id: string) => !isSameSource(previous.sources[id], next.sources[id])
    const unchangedIds = new Set(
      previous.layers
        .filter(layer => !isStale(sourceOf(layer)) && next.layers.some(each => isDeepEqual(each, layer)))
        .map(({ id }) => id),
    )
    for (const { id } of previous.layers) if (!unchangedIds.has(id) && map.getLayer(id)) map.removeLayer(id)
    for (const id of Object.keys(previous.sources)) if (isStale(id) && map.getSource(id)) map.removeSource(id)
    for (const [id, source] of Object.entries(next.sources)) {
      if (!map.getSource(id)) map.addSource(id, definitionOf(source))
    }

    const orderOf = ({ layers }: Composition) => layers.filter(({ id }) => unchangedIds.has(id)).map(({ id }) => id)
    const isReordered = !isDeepEqual(orderOf(previous), orderOf(next))
    let layerAbove: string | undefined
    for (const layer of next.layers.toReversed()) {
      if (!map.getLayer(layer.id)) map.addLayer(layer, layerAbove)
      else if (isReordered) map.moveLayer(layer.id, layerAbove)
      // The engine doesn't add a layer of a type that it doesn't know.
      if (map.getLayer(layer.id)) layerAbove = layer.id
    }
  }

  #composition(): Composition {
    const rankOf = ({ level, order = 0 }: LayerGroup) => levels.indexOf(level) * 1e6 + order
    const groups = [...this.#groups.values()].sort((a, b) => rankOf(a) - rankOf(b))
    const hasContent =
      ({ sources }: LayerGroup) =>
      (layer: LayerSpecification) => {
        const source = sources[sourceOf(layer)]
        return !(source instanceof GeoJsonMapSource && source.isEmpty)
      }
    return {
      // Leaves out empty layers, since they would still cost time in every frame.
      layers: groups.flatMap(group => group.layers.filter(hasContent(group))),
      sources: Object.assign({}, ...groups.map(({ sources }) => sources)),
    }
  }

  #featureSources(): GeoJsonMapSource[] {
    return Object.values(this.#current.sources).filter(source => source instanceof GeoJsonMapSource)
  }
}

const sourceOf = (layer: LayerSpecification) =>
  'source' in layer && typeof layer.source === 'string' ? layer.source : ''

const isSameSource = (a: Sources[string] | undefined, b: Sources[string] | undefined) =>
  a instanceof GeoJsonMapSource || b instanceof GeoJsonMapSource ? a === b : isDeepEqual(a, b)

const definitionOf = (source: SourceSpecification | GeoJsonMapSource) =>
  source instanceof GeoJsonMapSource ? source.definition() : source
