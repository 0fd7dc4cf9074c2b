import { MapFactory } from '../map_factory'
import { nextZIndex, type WeightZIndexPair } from './map_drawing_order'

interface Shape {
  readonly id: string
  readonly zIndex?: number
  readonly ignoreTapEvents?: boolean
}

/**
 * Base class of the classes that draw areas and lines on the map. Decides which shapes lie above others, and whether
 * they can be tapped.
 */
export abstract class ShapeFactory<Model extends Shape> extends MapFactory {
  /** Lets all taps through, for example while the user places something else. */
  ignoreTapEvents = false
  protected abstract readonly prefix: number
  /** The z-indexes by shape ID. A shape keeps its z-index when the list of shapes changes. */
  #zIndexes = new Map<string, WeightZIndexPair>()

  protected abstract weightOf(shape: Model): number

  protected isTappable({ ignoreTapEvents = false }: Model): boolean {
    return !this.ignoreTapEvents && !ignoreTapEvents
  }

  protected idOf(id: string): string {
    return this.name === undefined ? id : `${id}_${this.name}`
  }

  /** Assigns a z-index to the shapes that have none. */
  protected withZIndexes(shapes: readonly Model[]): readonly (Model & { readonly zIndex: number })[] {
    const sortBy = this.feature.properties?.sort_objects_events_key ?? 'none'
    const previous = this.#zIndexes
    const zIndexes = new Map<string, WeightZIndexPair>()
    const hasOwnZIndex = (shape: Model) => (shape.zIndex ?? 0) >= 1
    for (const shape of shapes) {
      const entry = hasOwnZIndex(shape) ? { weight: 0, zIndex: shape.zIndex ?? 0 } : previous.get(shape.id)
      if (entry) zIndexes.set(shape.id, entry)
    }
    const existing = [...zIndexes.values()]
    for (const shape of shapes) {
      if (zIndexes.has(shape.id)) continue
      const weight = sortBy === 'weight' ? this.weightOf(shape) : 0
      const entry = { weight, zIndex: nextZIndex(existing, this.prefix, sortBy, weight) }
      existing.push(entry)
      zIndexes.set(shape.id, entry)
    }
    this.#zIndexes = zIndexes
    return shapes.map(shape => ({ ...shape, zIndex: zIndexes.get(shape.id)?.zIndex ?? 0 }))
  }
}
