import type { ExpressionSpecification, LayerSpecification } from 'maplibre-gl'
import { createGeoJsonFeature, GeoJsonMapSource } from '../engine/feature_source'
import { getMercatorDistanceToOutline } from '../geometry/distances'
import { containsPoint, convertPolygonRingsToGeoJson, polygonArea } from '../geometry/measurer'
import type { MapTap } from '../map_view'
import { assignAreaStackingLevels } from './area_levels'
import { firstDigitsOfZIndex } from './map_drawing_order'
import { ShapeFactory } from './shape_factory'
import {
  createCornerDotFeature,
  createCornerDotLayer,
  createCornerDots,
  createFillLayer,
  createLineLayer,
  getLineStyleWithDefaults,
} from './shape_layers'
import { isDrawablePolygon, type PolygonModel } from './shape_models'

type OrderedPolygon = PolygonModel & { readonly zIndex: number }

const drawArea = ({ level, ...area }: OrderedPolygon & { readonly level: number }) =>
  createGeoJsonFeature(area.id, convertPolygonRingsToGeoJson(area.points), {
    ...getLineStyleWithDefaults(area),
    fillColor: area.fillColor ?? 'transparent',
    zIndex: area.zIndex,
    level,
  })

/** Shows areas with their borders and corners. Where two areas overlap, the upper area hides the other's border. */
export class PolygonFactory extends ShapeFactory<PolygonModel> {
  onPolygonTap: ((area: PolygonModel) => void) | undefined
  protected readonly prefix = firstDigitsOfZIndex.polygon
  readonly #areas = new GeoJsonMapSource(drawArea)
  readonly #corners = new GeoJsonMapSource(createCornerDotFeature)
  #polygons: readonly OrderedPolygon[] = []

  get polygons(): readonly PolygonModel[] {
    return this.#polygons
  }

  /** Leaves out areas with fewer than three corners, with invalid coordinates or with a hole outside the outline. */
  setPolygons(polygons: readonly PolygonModel[]): void {
    this.#polygons = this.withZIndexes(polygons.filter(isDrawablePolygon))
    const levels = [...assignAreaStackingLevels(this.#polygons)]
    const corners = levels.flatMap(([{ id, points }, level]) => createCornerDots(id, points.flat(), level))
    const top = levels.reduce((highest, [, level]) => Math.max(highest, level), 0)
    this.#drawLevels(top, new Set(corners.map(({ level }) => level)))
    this.#areas.show(levels.map(([area, level]) => ({ ...area, level })))
    this.#corners.show(corners)
  }

  /**
   * Creates the map layers for areas. Overlapping areas are on different levels, and each level has its own layers.
   * Creates only as many levels as needed, since each one slows down the map.
   */
  #drawLevels(top: number, levelsWithCorners: ReadonlySet<number>): void {
    const [areas, corners] = [this.idOf('common_polygons_source'), this.idOf('polygons_annotation_points_source')]
    const layersOf = (level: number): LayerSpecification[] => {
      const filter: ExpressionSpecification = ['==', ['get', 'level'], level]
      const dots = createCornerDotLayer(this.idOf(`polygons_annotation_points_circle_layer_${level}`), corners, filter)
      return [
        createFillLayer(this.idOf(`polygons_fill_layer_${level}`), areas, filter),
        createLineLayer(this.idOf(`polygons_line_layer_${level}`), areas, filter),
        ...(levelsWithCorners.has(level) ? [dots] : []),
      ]
    }
    this.view.scene.draw(this.idOf('polygons'), {
      level: 'areas',
      sources: { [areas]: this.#areas, [corners]: this.#corners },
      layers: Array.from({ length: top + 1 }, (_, level) => layersOf(level)).flat(),
    })
  }

  protected weightOf({ points }: PolygonModel): number {
    return polygonArea(points)
  }

  override onTap({ point }: MapTap): boolean {
    const hits = this.#polygons.filter(area => this.isTappable(area) && containsPoint(area.points, point))
    const [highest] = hits.sort(
      (a, b) =>
        b.zIndex - a.zIndex ||
        getMercatorDistanceToOutline(point, a.points) - getMercatorDistanceToOutline(point, b.points),
    )
    if (!highest || !this.onPolygonTap) return false
    this.onPolygonTap(highest)
    return true
  }
}
