import { MapFactory } from '../map_factory'
import { nextZIndex, type WeightZIndexPair } from './z_index'

interface Shape {
  readonly id: string
  readonly zIndex?: number
  readonly ignoreTapEvents?: boolean
}

/** What areas and lines have in common: their places above each other, and whether they take taps. */
export abstract class ShapeFactory<Model extends Shape> extends MapFactory {
  /** Lets all taps through, for example while the user places something else. */
  ignoreTapEvents = false
  protected abstract readonly prefix: number
  /** A shape keeps the place it was given. */
  #places = new Map<string, WeightZIndexPair>()

  protected abstract weightOf(shape: Model): number

  protected isTappable({ ignoreTapEvents = false }: Model): boolean {
    return !this.ignoreTapEvents && !ignoreTapEvents
  }

  protected idOf(id: string): string {
    return this.name === undefined ? id : `${id}_${this.name}`
  }

  /** Gives a place to those that come without one. */
  protected placed(shapes: readonly Model[]): readonly (Model & { readonly zIndex: number })[] {
    const sortBy = this.feature.properties?.sort_objects_events_key ?? 'none'
    const former = this.#places
    const places = new Map<string, WeightZIndexPair>()
    const given = (shape: Model) => (shape.zIndex ?? 0) >= 1
    for (const shape of shapes) {
      const place = given(shape) ? { weight: 0, zIndex: shape.zIndex ?? 0 } : former.get(shape.id)
      if (place) places.set(shape.id, place)
    }
    const existing = [...places.values()]
    for (const shape of shapes) {
      if (places.has(shape.id)) continue
      const weight = sortBy === 'weight' ? this.weightOf(shape) : 0
      const place = { weight, zIndex: nextZIndex(existing, this.prefix, sortBy, weight) }
      existing.push(place)
      places.set(shape.id, place)
    }
    this.#places = places
    return shapes.map(shape => ({ ...shape, zIndex: places.get(shape.id)?.zIndex ?? 0 }))
  }
}
