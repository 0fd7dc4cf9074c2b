/*
 * Passes taps and drags on to a `DrawingManager` and shows the state that comes back. Gestures
 * don't touch the map sources themselves: they change the manager, whose state reaches `#show`
 * through the subscription made in `startDrawing`. There is one current drawing at a time, and it
 * stays available after it is finished, but then no longer reacts to gestures.
 */
import type { Subscription } from 'rxjs'
import { isSameAs } from '../../models/location_coordinates'
import { createGeoJsonFeature, GeoJsonMapSource } from '../engine/feature_source'
import { convertCoordinatesToGeoJsonPosition, convertPolygonRingsToGeoJson } from '../geometry/measurer'
import { MapFactory } from '../map_factory'
import type { MapTap, ScreenPoint } from '../map_view'
import {
  createCornerDotFeature,
  createCornerDotLayer,
  createCornerDots,
  createFillLayer,
  createLineLayer,
  getLineStyleWithDefaults,
  type MapShapeCornerDot,
} from './shape_layers'
import type { AnnotationPoint, PolygonModel, PolylineModel } from './shape_models'
import {
  DrawingManager,
  type DrawingOptions,
  type DrawingState,
  getDrawnAndPreviewedPoints,
} from './user_drawing_manager'

const fallbackColor = '#ff3312'
/**
 * Applies to taps and drags alike, since both look for corners with `#cornerAt`.
 */
const touchRadiusPx = 22

interface Outline extends DrawingOptions {
  readonly id: string
  readonly points: readonly AnnotationPoint[]
  readonly isArea: boolean
}

const drawOutline = ({ id, points, isArea, fillColor = 'transparent', ...line }: Outline) =>
  createGeoJsonFeature(
    id,
    isArea
      ? convertPolygonRingsToGeoJson([points])
      : { type: 'LineString', coordinates: points.map(convertCoordinatesToGeoJsonPosition) },
    {
      ...getLineStyleWithDefaults({ lineColor: fallbackColor, ...line }),
      fillColor,
      zIndex: 0,
    },
  )

/**
 * Lets the user draw a line or an area. A tap adds a corner, corners can be dragged, and a tap on the first corner
 * closes the area.
 */
export class DrawingFactory extends MapFactory {
  readonly #outline = new GeoJsonMapSource<Outline>(drawOutline)
  readonly #corners = new GeoJsonMapSource<MapShapeCornerDot>(createCornerDotFeature)
  /**
   * Registered once, before there is a drawing. This works because `#startDrag` reads the current
   * drawing only when a drag begins.
   */
  readonly #stopDragging = this.view.addDragGesture(at => this.#startDrag(at))
  #drawing: DrawingManager | undefined
  #stateUpdates: Subscription | undefined

  constructor(...base: ConstructorParameters<typeof MapFactory>) {
    super(...base)
    const [outline, corners] = ['polygon_drawing_drawing_source', 'polygon_drawing_drawing_source_points']
    // The outline source contains a line as long as there are fewer than three points. The filter
    // keeps that line out of the fill layer.
    this.view.scene.draw('drawing', {
      level: 'drawing',
      sources: { [outline]: this.#outline, [corners]: this.#corners },
      layers: [
        createFillLayer('polygon_drawing_fill', outline, [
          'in',
          ['geometry-type'],
          ['literal', ['Polygon', 'MultiPolygon']],
        ]),
        createLineLayer('polygon_drawing_line', outline),
        createCornerDotLayer('polygon_drawing_points', corners),
      ],
    })
  }

  get current(): DrawingManager | undefined {
    return this.#drawing
  }

  /** Lets the user draw a new line or area. Cancels the previous drawing. */
  startDrawing(feature: 'polygon', options?: DrawingOptions): DrawingManager<PolygonModel>
  startDrawing(feature: 'polyline', options?: DrawingOptions): DrawingManager<PolylineModel>
  startDrawing(feature: 'polygon' | 'polyline', options: DrawingOptions = {}): DrawingManager {
    // Cancels before unsubscribing, so that the emptied state of the old drawing can still reach
    // `#show`.
    this.#drawing?.cancel()
    this.#stateUpdates?.unsubscribe()
    // Created once per drawing, so the ID stays the same however often `toModel` runs.
    const id = `${feature === 'polygon' ? 'polygon' : 'line'}_${Date.now()}`
    // An area gets its points as the only ring, which means an outline without holes.
    const toModel = ({ points, options }: DrawingState) =>
      feature === 'polygon' ? { ...options, id, points: [points] } : { ...options, id, points }
    const drawing = new DrawingManager(feature, options, toModel, point => this.view.moveCamera({ point }))
    this.#drawing = drawing
    this.#stateUpdates = drawing.state.subscribe(state => this.#show(state, feature === 'polygon'))
    return drawing
  }

  #show(state: DrawingState, canBeArea: boolean): void {
    // Zooming by double tap is off while the user draws, since two quick taps are meant for the
    // drawing.
    this.view.setDoubleTapZoom(state.isFinished)
    const points = getDrawnAndPreviewedPoints(state)
    // The preview counts here: two corners and a previewed point already show an area, while two
    // corners alone show a line.
    const isArea = canBeArea && points.length > 2
    const id = isArea ? 'polygon_drawing_polygon' : 'polygon_drawing_preview_line'
    this.#outline.show(points.length < 2 ? [] : [{ ...state.options, id, points, isArea }])
    // Uses only the points that have been added, so the previewed point has no dot. A single point
    // has a dot but no outline yet.
    this.#corners.show(createCornerDots('drawing', state.points))
  }

  /** Handles all taps while the user is drawing. */
  override onTap({ point, screen }: MapTap): boolean {
    const drawing = this.#drawing
    if (!drawing || drawing.state.value.isFinished) return false
    const { isClosed, options } = drawing.state.value
    const corner = this.#cornerAt(screen)
    // Corner 0 has to be told apart from undefined, which means that no corner was hit. A tap on
    // another corner, or beside the corners of a closed area, changes nothing but still counts as
    // handled.
    if (corner === 0) drawing.close()
    else if (corner === undefined && !isClosed) {
      drawing.addPoint({ ...point, pointColor: options.lineColor ?? fallbackColor, size: 10 })
    }
    return true
  }

  #cornerAt({ x, y }: ScreenPoint): number | undefined {
    const corners = this.#drawing?.state.value.points.map(point => this.view.screenPointOf(point)) ?? []
    const distances = corners.map(corner => Math.hypot(corner.x - x, corner.y - y))
    // Without corners the minimum is Infinity, so the result is undefined. A tap that is 12 and 16
    // pixels off has a distance of 20 and hits the corner, while 18 and 18 gives about 25.5 and
    // misses it.
    const nearest = Math.min(...distances)
    return nearest <= touchRadiusPx ? distances.indexOf(nearest) : undefined
  }

  #startDrag(at: ScreenPoint): ((to: ScreenPoint) => void) | undefined {
    const drawing = this.#drawing
    const corner = drawing?.state.value.isFinished ? undefined : this.#cornerAt(at)
    if (!drawing || corner === undefined) return undefined
    // If the corner is at the map's center, a drag moves the map instead of the corner. The user has probably just
    // added this corner, and now moves the map to the place of the next one.
    const point = drawing.state.value.points[corner]
    if (point && isSameAs(point, this.view.cameraState.value.center, 6)) return undefined
    // Called once per drag, and the function it returns once per movement. This is why one undo
    // reverts the whole drag.
    const movePoint = drawing.startPointDrag(corner)
    return to => movePoint(this.view.pointAt(to))
  }

  override dispose(): void {
    this.#stopDragging()
    this.#stateUpdates?.unsubscribe()
  }
}
