import { BehaviorSubject } from 'rxjs'
import type { ObservableValue } from '../../kernel/state'
import { isSameAs, type LocationCoordinates } from '../../models/location_coordinates'
import { isOutlineSelfCrossing, lineLength, polygonArea } from '../geometry/measurer'
import { Throttler } from '../throttler'
import type { AnnotationPoint, LineType } from './shape_models'

export interface DrawingOptions {
  readonly lineColor?: string
  readonly lineWidth?: number
  readonly lineType?: LineType
  readonly fillColor?: string
}

/** A line or an area that is being drawn. */
export interface DrawingState {
  readonly points: readonly AnnotationPoint[]
  /** Where the next point would be added. */
  readonly preview?: LocationCoordinates | undefined
  /** Whether the user has closed the area by tapping its first corner. Corners can still be moved. */
  readonly isClosed: boolean
  readonly isFinished: boolean
  readonly options: DrawingOptions
}

interface DrawingMeasures {
  /** Length of the line or of the area's outline, in meters. */
  readonly length: number
  /** Area in square meters. */
  readonly area: number
  /** Whether the outline crosses itself. */
  readonly isSelfCrossing: boolean
}

const isSamePoint = (a: LocationCoordinates, b: LocationCoordinates) => isSameAs(a, b, 7)

/** Manages one drawing: its points, its measurements and undo. */
export class DrawingManager<Model = unknown> {
  readonly #state: BehaviorSubject<DrawingState>
  readonly state: ObservableValue<DrawingState>
  readonly #undoThrottler = new Throttler(100)
  /** The state before each step, for undo. */
  readonly #history: (Pick<DrawingState, 'points' | 'isClosed'> & { readonly isFromCenter: boolean })[] = []
  /**
   * Whether the last point was added at the map's center instead of with a tap. If so, the next point is previewed at
   * the center while the user moves the map.
   */
  #isFromCenter = false

  constructor(
    readonly kind: 'polygon' | 'polyline',
    options: DrawingOptions,
    private readonly toModel: (state: DrawingState) => Model,
    private readonly moveMap: (point: LocationCoordinates) => void,
  ) {
    this.#state = new BehaviorSubject<DrawingState>({ points: [], isClosed: false, isFinished: false, options })
    this.state = this.#state
  }

  /** Length and area of the drawing, including the preview of the next point. */
  get measures(): DrawingMeasures {
    const points = getDrawnAndPreviewedPoints(this.#state.value)
    const isArea = this.kind === 'polygon' && points.length > 2
    return {
      length: lineLength(isArea ? [...points, ...points.slice(0, 1)] : points),
      area: isArea ? polygonArea([points]) : 0,
      isSelfCrossing: isArea && isOutlineSelfCrossing(points),
    }
  }

  /** Adds a tapped point, unless it's the same as the previous one. */
  addPoint(point: AnnotationPoint): void {
    this.#add(point, false)
  }

  addCenterPoint(point: AnnotationPoint): void {
    this.#add(point, true)
  }

  #add(point: AnnotationPoint, isFromCenter: boolean): void {
    const { points } = this.#requireUnfinished('add point to')
    const last = points.at(-1)
    const isRepeated = last !== undefined && isSamePoint(last, point)
    if (!isRepeated) this.#saveStep()
    this.#isFromCenter = isFromCenter
    this.#update({ points: isRepeated ? points : [...points, point], preview: undefined, isClosed: false })
  }

  movePoint(index: number, place: LocationCoordinates): void {
    this.startPointDrag(index)(place)
  }

  /** Returns a function that moves a point during a drag. Undo reverts the whole drag. */
  startPointDrag(index: number): (to: LocationCoordinates) => void {
    let hasMoved = false
    return place => {
      const { points } = this.#requireUnfinished('move a point of')
      if (!hasMoved) this.#saveStep()
      hasMoved = true
      this.#update({ points: points.map((point, at) => (at === index ? { ...point, ...place } : point)) })
    }
  }

  /**
   * Shows a preview of the next point at `place`, the new center of the map. Does this only if the last point was
   * added at the center, too.
   */
  previewTo(place: LocationCoordinates): void {
    const { points, isClosed } = this.#requireUnfinished('preview for')
    const last = points.at(-1)
    if (!last || isClosed || !this.#isFromCenter) return
    this.#update({ preview: isSamePoint(last, place) ? undefined : place })
  }

  /**
   * Completes an area by connecting its last point to the first one. Does nothing for lines and closed areas, or if
   * there are fewer than three points.
   */
  close(): void {
    const { points, isClosed } = this.#requireUnfinished('close')
    if (this.kind !== 'polygon' || points.length < 3 || isClosed) return
    this.#saveStep()
    this.#update({ isClosed: true, preview: undefined })
  }

  /** Reverts the last step. Ignores a second call within 100 ms, such as an accidental double tap. */
  undo(): void {
    this.#requireUnfinished('undo')
    this.#undoThrottler.run(() => {
      const { points, preview } = this.#state.value
      const { isFromCenter = this.#isFromCenter, ...previous } = (preview ? undefined : this.#history.pop()) ?? {}
      this.#isFromCenter = isFromCenter
      this.#update({ ...previous, preview: undefined })
      const last = this.#state.value.points.at(-1)
      const isSmaller = preview !== undefined || this.#state.value.points.length < points.length
      if (last && isSmaller && isFromCenter) this.moveMap(last)
    })
  }

  /** Returns the finished shape. It stays on the map until `cancel` or the next drawing. */
  finish(): Model {
    this.#requireUnfinished('finish')
    this.#update({ preview: undefined, isFinished: true })
    return this.toModel(this.#state.value)
  }

  cancel(): void {
    this.#update({ points: [], preview: undefined, isFinished: true })
  }

  #saveStep(): void {
    const { points, isClosed } = this.#state.value
    this.#history.push({ points, isClosed, isFromCenter: this.#isFromCenter })
  }

  #requireUnfinished(verb: string): DrawingState {
    if (this.#state.value.isFinished) throw new Error(`Attempting to ${verb} finished drawing model`)
    return this.#state.value
  }

  #update(change: Partial<DrawingState>): void {
    this.#state.next({ ...this.#state.value, ...change })
  }
}

export const getDrawnAndPreviewedPoints = ({ points, preview }: DrawingState): readonly AnnotationPoint[] =>
  preview ? [...points, preview] : points
