import type {
  GeoJSONSource,
  LayerSpecification,
  Map as MapLibre,
  SourceSpecification,
  StyleSpecification,
} from 'maplibre-gl'
import { sameValue } from '../../utils/same_value'
import { FeatureSource } from './feature_source'
import { fontFaces } from './fonts'

/** What lies above what, from the ground up. */
const floors = [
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

/** What one feature of the map draws. Its ids are its own; the lowest layer comes first. */
export interface Sheet {
  readonly floor: (typeof floors)[number]
  /** Within the floor; higher ones lie above. */
  readonly order?: number
  // biome-ignore lint/suspicious/noExplicitAny: what a source holds is between it and its feature
  readonly sources: Readonly<Record<string, SourceSpecification | FeatureSource<any>>>
  readonly layers: readonly LayerSpecification[]
}

/** Lies between the base style and everything of ours, and tells that the engine has a style to work on. */
const anchor: LayerSpecification = {
  id: 'first_overlay_layer',
  type: 'background',
  layout: { visibility: 'none' },
}

type Sources = Sheet['sources']

/** All sheets as one list of layers, the lowest first, and the sources that they need. */
interface Picture {
  readonly layers: readonly LayerSpecification[]
  readonly sources: Sources
}

/**
 * Everything that the app draws over the base style. Features hand in whole sheets; the scene finds what has changed,
 * keeps the order, and brings everything back after a change of style or a lost context.
 */
export class Scene {
  readonly #sheets = new Map<string, Sheet>()
  /** What the engine was last told. */
  #drawn: Picture = { layers: [], sources: {} }
  #map: MapLibre | undefined

  /** All that lies over the base style, the lowest first. */
  get layers(): readonly LayerSpecification[] {
    return this.#drawn.layers
  }

  /** Takes the place of the sheet that had this name. */
  draw(name: string, sheet: Sheet): void {
    this.#sheets.set(name, sheet)
    for (const [id, source] of Object.entries(sheet.sources)) {
      if (!(source instanceof FeatureSource)) continue
      source.connect(
        () => this.#map?.getSource<GeoJSONSource>(id),
        () => this.#update(),
      )
    }
    this.#update()
  }

  erase(name: string): void {
    if (this.#sheets.delete(name)) this.#update()
  }

  /** A base style with everything on top of it. */
  compose(base: StyleSpecification): StyleSpecification {
    this.#drawn = this.#picture()
    const sources = Object.entries(this.#drawn.sources).map(([id, source]) => [id, definitionOf(source)])
    return {
      ...base,
      'font-faces': fontFaces(),
      sources: { ...base.sources, ...Object.fromEntries(sources) },
      layers: [...base.layers, anchor, ...this.#drawn.layers],
    }
  }

  attach(map: MapLibre): void {
    this.#map = map
    map.on('style.load', () => {
      this.#update()
      for (const source of this.#featureSources()) source.catchUp()
    })
    map.on('webglcontextlost', () => {
      for (const source of this.#featureSources()) source.distrust()
    })
  }

  detach(): void {
    this.#map = undefined
  }

  #update(): void {
    const map = this.#map
    // Without a style there is nothing to change. The next one brings everything.
    if (!map?.getLayer(anchor.id)) return
    const former = this.#drawn
    const next = this.#picture()
    this.#drawn = next

    const isStale = (id: string) => !isSameSource(former.sources[id], next.sources[id])
    const kept = new Set(
      former.layers
        .filter(layer => !isStale(sourceOf(layer)) && next.layers.some(each => sameValue(each, layer)))
        .map(({ id }) => id),
    )
    for (const { id } of former.layers) if (!kept.has(id) && map.getLayer(id)) map.removeLayer(id)
    for (const id of Object.keys(former.sources)) if (isStale(id) && map.getSource(id)) map.removeSource(id)
    for (const [id, source] of Object.entries(next.sources)) {
      if (!map.getSource(id)) map.addSource(id, definitionOf(source))
    }

    const orderOf = ({ layers }: Picture) => layers.filter(({ id }) => kept.has(id)).map(({ id }) => id)
    const isReordered = !sameValue(orderOf(former), orderOf(next))
    let above: string | undefined
    for (const layer of next.layers.toReversed()) {
      if (!map.getLayer(layer.id)) map.addLayer(layer, above)
      else if (isReordered) map.moveLayer(layer.id, above)
      above = layer.id
    }
  }

  #picture(): Picture {
    const rankOf = ({ floor, order = 0 }: Sheet) => floors.indexOf(floor) * 1e6 + order
    const sheets = [...this.#sheets.values()].sort((a, b) => rankOf(a) - rankOf(b))
    const hasContent =
      ({ sources }: Sheet) =>
      (layer: LayerSpecification) => {
        const source = sources[sourceOf(layer)]
        return !(source instanceof FeatureSource && source.isEmpty)
      }
    return {
      // Layers without content would still take their time in every frame.
      layers: sheets.flatMap(sheet => sheet.layers.filter(hasContent(sheet))),
      sources: Object.assign({}, ...sheets.map(({ sources }) => sources)),
    }
  }

  #featureSources(): FeatureSource[] {
    return Object.values(this.#drawn.sources).filter(source => source instanceof FeatureSource)
  }
}

const sourceOf = (layer: LayerSpecification) =>
  'source' in layer && typeof layer.source === 'string' ? layer.source : ''

const isSameSource = (a: Sources[string] | undefined, b: Sources[string] | undefined) =>
  a instanceof FeatureSource || b instanceof FeatureSource ? a === b : sameValue(a, b)

const definitionOf = (source: SourceSpecification | FeatureSource) =>
  source instanceof FeatureSource ? source.definition() : source
