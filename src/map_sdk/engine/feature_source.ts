import type { Feature, Geometry } from 'geojson'
import type { GeoJSONSource, GeoJSONSourceSpecification } from 'maplibre-gl'
import { reportError } from '../../kernel/error_reporting'
import { isShallowEqual } from '../../kernel/state'

interface Identified {
  readonly id: string
}

/**
 * Creates a GeoJSON feature. The ID is also added to the properties, since the engine drops text IDs everywhere else.
 */
export function createGeoJsonFeature<P extends object>(
  id: string,
  geometry: Geometry,
  properties: P,
): Feature<Geometry> {
  return { type: 'Feature', id, geometry, properties: { ...properties, id } }
}

type Options = Pick<GeoJSONSourceSpecification, 'cluster' | 'clusterRadius' | 'clusterMaxZoom' | 'clusterProperties'>

/**
 * The data of one kind of object on the map. Gets complete lists and sends only the changes to the engine. If the
 * engine misses changes, because a style is loading or its WebGL context is lost, it gets all data afterwards.
 */
export class GeoJsonMapSource<Item extends Identified = Identified> {
  #items: ReadonlyMap<string, Item> = new Map()
  #features = new Map<string, Feature>()
  #getSource: (() => GeoJSONSource | undefined) | undefined
  #onEmptyChange: (() => void) | undefined
  #isOutdated = false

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

  /** Replaces all items on the map. If two items have the same ID, only the later one is shown. */
  show(items: readonly Item[]): void {
    const previous = this.#items
    this.#items = new Map(items.map(item => [item.id, item]))
    const add: Feature[] = []
    for (const [id, item] of this.#items) {
      if (isShallowEqual(previous.get(id), item)) continue
      const feature = this.draw(item)
      this.#features.set(id, feature)
      add.push(feature)
    }
    const remove = [...previous.keys()].filter(id => !this.#items.has(id))
    for (const id of remove) this.#features.delete(id)
    if (add.length + remove.length > 0) void this.#send(source => source.updateData({ add, remove }))
    if (this.isEmpty !== (previous.size === 0)) this.#onEmptyChange?.()
  }

  async #send(change: (source: GeoJSONSource) => Promise<void>): Promise<void> {
    const source = this.#getSource?.()
    if (!source) {
      this.#isOutdated = true
      return
    }
    try {
      // With clusters, sending only the changes would save nothing: the engine processes all points again anyway.
      await (this.options.cluster ? source.setData(this.#collection()) : change(source))
    } catch (error) {
      reportError('map data', error)
    }
  }

  #collection() {
    return { type: 'FeatureCollection' as const, features: [...this.#features.values()] }
  }

  /** Returns the source with all current data, for use in a map style. */
  definition(): GeoJSONSourceSpecification {
    this.#isOutdated = false
    return { type: 'geojson', promoteId: 'id', data: this.#collection(), ...this.options }
  }

  /**
   * Connects this data to a map. Calls `onEmptyChange` when the first item is added and when the last one is removed.
   */
  connect(getSource: () => GeoJSONSource | undefined, onEmptyChange: () => void): void {
    this.#getSource = getSource
    this.#onEmptyChange = onEmptyChange
  }

  /** Notes that the engine may have lost its data, so that `resendIfOutdated` sends everything again. */
  markOutdated(): void {
    this.#isOutdated = true
  }

  resendIfOutdated(): void {
    if (!this.#isOutdated) return
    this.#isOutdated = false
    void this.#send(source => source.setData(this.#collection()))
  }
}
