import { BehaviorSubject } from 'rxjs'
import type { Value } from '../../kernel/state'
import { isSameAs, type LocationCoordinates } from '../../models/location_coordinates'
import { isSelfCrossing, lineLength, polygonArea } from '../geometry/measurer'
import { Throttler } from '../throttler'
import type { AnnotationPoint, LineType } from './shape_models'

export interface DrawingOptions {
  readonly lineColor?: string
  readonly lineWidth?: number
  readonly lineType?: LineType
  readonly fillColor?: string
}

/** A line or an area while it grows. */
export interface DrawingState {
  readonly points: readonly AnnotationPoint[]
  /** Where the next point would be. */
  readonly preview?: LocationCoordinates | undefined
  /** The user came back to the first corner. Corners can still be moved. */
  readonly isClosed: boolean
  readonly isFinished: boolean
  readonly options: DrawingOptions
}

export interface DrawingMeasures {
  /** Along the line or around the area, in metres. */
  readonly length: number
  /** In square metres. */
  readonly area: number
  /** Its area would mean nothing to anybody. */
  readonly isSelfCrossing: boolean
}

const isSamePoint = (a: LocationCoordinates, b: LocationCoordinates) => isSameAs(a, b, 7)

/** One drawing from its first point to its end: what it has become, and all that can be done with it. */
export class DrawingManager<Model = unknown> {
  readonly #state: BehaviorSubject<DrawingState>
  readonly state: Value<DrawingState>
  readonly #undoing = new Throttler(100)
  /** What was there before each step. */
  readonly #steps: (Pick<DrawingState, 'points' | 'isClosed'> & { readonly isAimed: boolean })[] = []
  /**
   * The last point was set with the middle of the map: the next one may come there as well. Who taps has set what they
   * wanted, and moves the map only to look around.
   */
  #isAimed = false

  constructor(
    readonly kind: 'polygon' | 'polyline',
    options: DrawingOptions,
    private readonly toModel: (state: DrawingState) => Model,
    private readonly moveMap: (point: LocationCoordinates) => void,
  ) {
    this.#state = new BehaviorSubject<DrawingState>({ points: [], isClosed: false, isFinished: false, options })
    this.state = this.#state
  }

  /** With the point that is still on its way. */
  get measures(): DrawingMeasures {
    const points = pointsOf(this.#state.value)
    const isArea = this.kind === 'polygon' && points.length > 2
    return {
      length: lineLength(isArea ? [...points, ...points.slice(0, 1)] : points),
      area: isArea ? polygonArea([points]) : 0,
      isSelfCrossing: isArea && isSelfCrossing(points),
    }
  }

  /** Where a finger has tapped. The same place twice in a row is one point. */
  addPoint(point: AnnotationPoint): void {
    this.#add(point, false)
  }

  /** Under the middle of the map. */
  aimPoint(point: AnnotationPoint): void {
    this.#add(point, true)
  }

  #add(point: AnnotationPoint, isAimed: boolean): void {
    const { points } = this.#open('add point to')
    const last = points.at(-1)
    const isRepeated = last !== undefined && isSamePoint(last, point)
    if (!isRepeated) this.#step()
    this.#isAimed = isAimed
    this.#change({ points: isRepeated ? points : [...points, point], preview: undefined, isClosed: false })
  }

  movePoint(index: number, place: LocationCoordinates): void {
    this.carryPoint(index)(place)
  }

  /** Lets a point follow a finger. Its whole way is one step. */
  carryPoint(index: number): (to: LocationCoordinates) => void {
    let hasMoved = false
    return place => {
      const { points } = this.#open('move a point of')
      if (!hasMoved) this.#step()
      hasMoved = true
      this.#change({ points: points.map((point, at) => (at === index ? { ...point, ...place } : point)) })
    }
  }

  /** The middle of the map has moved: it shows where the next point would be, for who draws with it. */
  previewTo(place: LocationCoordinates): void {
    const { points, isClosed } = this.#open('preview for')
    const last = points.at(-1)
    if (!last || isClosed || !this.#isAimed) return
    this.#change({ preview: isSamePoint(last, place) ? undefined : place })
  }

  /** An area whose last corner leads back to the first. */
  close(): void {
    const { points } = this.#open('close')
    if (this.kind !== 'polygon' || points.length < 3) return
    this.#step()
    this.#change({ isClosed: true, preview: undefined })
  }

  /** Takes back the last step. Two taps of one nervous finger are one. */
  undo(): void {
    this.#open('undo')
    this.#undoing.run(() => {
      const { points, preview } = this.#state.value
      const { isAimed = this.#isAimed, ...former } = (preview ? undefined : this.#steps.pop()) ?? {}
      this.#isAimed = isAimed
      this.#change({ ...former, preview: undefined })
      const last = this.#state.value.points.at(-1)
      const isSmaller = preview !== undefined || this.#state.value.points.length < points.length
      if (last && isSmaller && isAimed) this.moveMap(last)
    })
  }

  setOptions(options: DrawingOptions): void {
    this.#open('restyle')
    this.#change({ options })
  }

  /** What was drawn stays on the map until `cancel`, or until the next drawing. */
  finish(): Model {
    this.#open('finish')
    this.#change({ preview: undefined, isFinished: true })
    return this.toModel(this.#state.value)
  }

  cancel(): void {
    this.#change({ points: [], preview: undefined, isFinished: true })
  }

  #step(): void {
    const { points, isClosed } = this.#state.value
    this.#steps.push({ points, isClosed, isAimed: this.#isAimed })
  }

  #open(verb: string): DrawingState {
    if (this.#state.value.isFinished) throw new Error(`Attempting to ${verb} finished drawing model`)
    return this.#state.value
  }

  #change(change: Partial<DrawingState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}

export const pointsOf = ({ points, preview }: DrawingState): readonly AnnotationPoint[] =>
  preview ? [...points, preview] : points
