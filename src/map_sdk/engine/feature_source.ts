import type { Feature, Geometry } from 'geojson'
import type { GeoJSONSource, GeoJSONSourceSpecification } from 'maplibre-gl'
import { reportFault } from '../../kernel/faults'
import { isShallowEqual } from '../../kernel/state'

interface Identified {
  readonly id: string
}

/** A feature whose properties repeat its id, since the engine keeps texts only there. */
export function toFeature<P extends object>(id: string, geometry: Geometry, properties: P): Feature<Geometry> {
  return { type: 'Feature', id, geometry, properties: { ...properties, id } }
}

type Options = Pick<GeoJSONSourceSpecification, 'cluster' | 'clusterRadius' | 'clusterMaxZoom' | 'clusterProperties'>

/**
 * One kind of thing on the map. It's told all that there is and finds out itself what has changed; what the engine
 * misses while a style loads or its context is lost, it gets as a whole afterwards.
 */
export class FeatureSource<Item extends Identified = Identified> {
  #items: ReadonlyMap<string, Item> = new Map()
  #features = new Map<string, Feature>()
  #live: (() => GeoJSONSource | undefined) | undefined
  #onFilled: (() => void) | undefined
  #hasMissed = false

  constructor(
    private readonly draw: (item: Item) => Feature,
    private readonly options: Options = {},
  ) {}

  get isEmpty(): boolean {
    return this.#items.size === 0
  }

  get items(): readonly Item[] {
    return [...this.#items.values()]
  }

  find(id: string): Item | undefined {
    return this.#items.get(id)
  }

  /** Of two items with the same id the later one counts. */
  show(items: readonly Item[]): void {
    const former = this.#items
    this.#items = new Map(items.map(item => [item.id, item]))
    const add: Feature[] = []
    for (const [id, item] of this.#items) {
      if (isShallowEqual(former.get(id), item)) continue
      const feature = this.draw(item)
      this.#features.set(id, feature)
      add.push(feature)
    }
    const remove = [...former.keys()].filter(id => !this.#items.has(id))
    for (const id of remove) this.#features.delete(id)
    if (add.length + remove.length > 0) void this.#send(source => source.updateData({ add, remove }))
    if (this.isEmpty !== (former.size === 0)) this.#onFilled?.()
  }

  async #send(change: (source: GeoJSONSource) => Promise<void>): Promise<void> {
    const source = this.#live?.()
    if (!source) {
      this.#hasMissed = true
      return
    }
    try {
      // Clusters are made anew from all points anyway.
      await (this.options.cluster ? source.setData(this.#collection()) : change(source))
    } catch (error) {
      reportFault('map data', error)
    }
  }

  #collection() {
    return { type: 'FeatureCollection' as const, features: [...this.#features.values()] }
  }

  /** How the source stands in a style, with everything that there is now. */
  definition(): GeoJSONSourceSpecification {
    this.#hasMissed = false
    return { type: 'geojson', promoteId: 'id', data: this.#collection(), ...this.options }
  }

  /** `onFilled` hears when there is something to draw, and when there is nothing any more. */
  connect(live: () => GeoJSONSource | undefined, onFilled: () => void): void {
    this.#live = live
    this.#onFilled = onFilled
  }

  /** The engine's copy may be old. */
  distrust(): void {
    this.#hasMissed = true
  }

  catchUp(): void {
    if (!this.#hasMissed) return
    this.#hasMissed = false
    void this.#send(source => source.setData(this.#collection()))
  }
}
