/*
 * Draws lines and the dots at their corners, and finds the line that a tap belongs to. `setLines`
 * filters the lines, gets their z-indexes from the base class and fills two sources, which the
 * layers from the constructor read. `onTap` searches the same line source, so a line that was left
 * out can't be tapped either.
 */
import { createGeoJsonFeature, GeoJsonMapSource } from '../engine/feature_source'
import { getLineTapToleranceMeters, getMercatorDistanceToLine } from '../geometry/distances'
import { convertCoordinatesToGeoJsonPosition, lineLength } from '../geometry/measurer'
import type { MapFactory } from '../map_factory'
import type { MapTap } from '../map_view'
import { firstDigitsOfZIndex } from './map_drawing_order'
import { ShapeFactory } from './shape_factory'
import {
  createCornerDotFeature,
  createCornerDotLayer,
  createCornerDots,
  createLineLayer,
  getLineStyleWithDefaults,
} from './shape_layers'
import { isDrawableLine, type PolylineModel } from './shape_models'

type OrderedPolyline = PolylineModel & { readonly zIndex: number }

/**
 * A line without the key `lineColor` is black. If the key is present but undefined, it overrides
 * the default, the width becomes 0 and the line layer leaves the line out.
 */
const drawLine = (line: OrderedPolyline) =>
  createGeoJsonFeature(
    line.id,
    { type: 'LineString', coordinates: line.points.map(convertCoordinatesToGeoJsonPosition) },
    { ...getLineStyleWithDefaults({ lineColor: 'black', ...line }), zIndex: line.zIndex },
  )

/** Shows lines with their corners. A tap near a line counts as well. */
export class PolylineFactory extends ShapeFactory<PolylineModel> {
  onLineTap: ((line: PolylineModel) => void) | undefined
  protected readonly prefix = firstDigitsOfZIndex.polyline
  readonly #lines = new GeoJsonMapSource(drawLine)
  readonly #corners = new GeoJsonMapSource(createCornerDotFeature)

  constructor(...base: ConstructorParameters<typeof MapFactory>) {
    super(...base)
    const [lines, corners] = [this.idOf('lines_source'), this.idOf('lines_points_source')]
    this.view.scene.draw(this.idOf('lines'), {
      level: 'lines',
      sources: { [lines]: this.#lines, [corners]: this.#corners },
      layers: [
        createLineLayer(this.idOf('lines_layer'), lines),
        createCornerDotLayer(this.idOf('lines_points_layer'), corners),
      ],
    })
  }

  get lines(): readonly PolylineModel[] {
    return this.#lines.items
  }

  /** Leaves out lines with fewer than two points or with invalid coordinates. */
  setLines(lines: readonly PolylineModel[]): void {
    const drawn = this.withZIndexes(lines.filter(isDrawableLine))
    this.#lines.show(drawn)
    this.#corners.show(drawn.flatMap(({ id, points }) => createCornerDots(id, points)))
  }

  /**
   * The base class asks for this length only if shapes are sorted by weight, and only for lines
   * that have no z-index yet.
   */
  protected weightOf({ points }: PolylineModel): number {
    return lineLength(points)
  }

  override onTap({ point }: MapTap): boolean {
    if (!this.onLineTap) return false
    const toleranceM = getLineTapToleranceMeters(this.view.cameraState.value.zoom)
    const near = this.#lines.items
      .filter(line => this.isTappable(line))
      .map(line => ({ line, distance: getMercatorDistanceToLine(point, line.points) }))
      .filter(({ distance }) => distance <= toleranceM)
    // Sorts a new array, so the order of the source's items stays as it is. For equal distances,
    // the line that comes first in the list wins.
    const [nearest] = near.sort((a, b) => a.distance - b.distance)
    if (nearest) this.onLineTap(nearest.line)
    return nearest !== undefined
  }
}
