/*
 * Converts line styles and corner points to feature properties, and builds the MapLibre layers
 * that read these properties with `get` expressions. The property names on both sides have to
 * match. `fillColor` and `zIndex` are not set here, so the code that creates the features has to
 * add them.
 */
import type { DataDrivenPropertyValueSpecification, ExpressionSpecification, LayerSpecification } from 'maplibre-gl'
import { createGeoJsonFeature } from '../engine/feature_source'
import type { AnnotationPoint, LineType } from './shape_models'

interface LineStyle {
  readonly lineColor?: string | undefined
  readonly lineWidth?: number | undefined
  readonly lineType?: LineType | undefined
}

/**
 * Without a color the width is 0, even if `lineWidth` is 4, and `createLineLayer` then filters the
 * line out.
 */
export const getLineStyleWithDefaults = ({ lineColor, lineWidth = 1, lineType = 'solid' }: LineStyle) => ({
  lineColor: lineColor ?? 'transparent',
  lineWidth: lineColor ? lineWidth : 0,
  lineType,
})

export const createFillLayer = (id: string, source: string, filter: ExpressionSpecification): LayerSpecification => ({
  id,
  type: 'fill',
  source,
  filter,
  paint: { 'fill-color': ['get', 'fillColor'], 'fill-antialias': false },
})

/**
 * Lengths of dashes and gaps, as multiples of the line's width. The round ends make each dash longer by one line width.
 */
const dashes: DataDrivenPropertyValueSpecification<number[]> = [
  'match',
  ['get', 'lineType'],
  'dashed',
  ['literal', [2, 3]],
  'dotted',
  ['literal', [0, 2.5]],
  ['literal', [1, 0]],
]

/**
 * The check of the width also applies if the caller passes a filter. Lines with a higher `zIndex`
 * are drawn above others in the layer. With a width of 4, a dotted line has dots of 4 pixels whose
 * centers are 10 pixels apart.
 */
export const createLineLayer = (id: string, source: string, filter?: ExpressionSpecification): LayerSpecification => ({
  id,
  type: 'line',
  source,
  filter: filter ? ['all', ['>', ['get', 'lineWidth'], 0], filter] : ['>', ['get', 'lineWidth'], 0],
  layout: { 'line-join': 'round', 'line-cap': 'round', 'line-sort-key': ['get', 'zIndex'] },
  paint: { 'line-color': ['get', 'lineColor'], 'line-width': ['get', 'lineWidth'], 'line-dasharray': dashes },
})

export interface MapShapeCornerDot {
  readonly id: string
  readonly lon: number
  readonly lat: number
  readonly color: string
  readonly radius: number
  readonly level: number
}

export function createCornerDots(
  shapeId: string,
  points: readonly AnnotationPoint[],
  level = 0,
): readonly MapShapeCornerDot[] {
  // The index counts all points, including those without a color. If only the first and third
  // point have one, the IDs end in `_point_0` and `_point_2`.
  return points.flatMap(({ lon, lat, pointColor, size = 24 }, index) =>
    pointColor ? [{ id: `${shapeId}_point_${index}`, lon, lat, color: pointColor, radius: size, level }] : [],
  )
}

/**
 * The layer scales `radius` by zoom: a radius of 24 becomes 9.6 pixels up to zoom 8, 19.2 at zoom
 * 16 and 24 from zoom 20.
 */
export const createCornerDotFeature = ({ id, lon, lat, color, radius, level }: MapShapeCornerDot) =>
  createGeoJsonFeature(id, { type: 'Point', coordinates: [lon, lat] }, { color, radius, level })

/** Creates the layer with the dots at the corners of shapes. They are smaller at low zooms. */
export const createCornerDotLayer = (
  id: string,
  source: string,
  filter?: ExpressionSpecification,
): LayerSpecification => ({
  id,
  type: 'circle',
  source,
  ...(filter && { filter }),
  paint: {
    'circle-color': ['get', 'color'],
    'circle-radius': [
      'interpolate',
      ['exponential', 2],
      ['zoom'],
      ...[8, 0.4, 12, 0.6, 16, 0.8, 20, 1].map((value, index) =>
        index % 2 === 0 ? value : ['*', ['get', 'radius'], value],
      ),
    ] as unknown as DataDrivenPropertyValueSpecification<number>,
  },
})
