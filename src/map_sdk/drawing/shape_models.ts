import { isValidCoordinatePair, type LocationCoordinates } from '../../models/location_coordinates'
import { holesInsideOuterRing } from '../geometry/measurer'

export type LineType = 'solid' | 'dashed' | 'dotted'

/** A corner of a shape. Marked by a dot if it has a color. */
export interface AnnotationPoint extends LocationCoordinates {
  readonly pointColor?: string
  /** The dot's radius in pixels. */
  readonly size?: number
}

interface BaseAnnotationModel {
  readonly id: string
  /** Whether taps go to the objects below this shape. */
  readonly ignoreTapEvents?: boolean
  /**
   * Shapes with a higher z-index lie above the others. If the z-index is missing or below 1, the map calculates a
   * suitable one.
   */
  readonly zIndex?: number
}

/** An area on the map. Its colors are CSS colors and may be transparent, its widths are in pixels. */
export interface PolygonModel extends BaseAnnotationModel {
  /** The corners of the outline, followed by those of each hole. */
  readonly points: readonly (readonly AnnotationPoint[])[]
  readonly fillColor?: string | undefined
  readonly lineColor?: string | undefined
  readonly lineWidth?: number | undefined
  readonly lineType?: LineType
}

export interface PolylineModel extends BaseAnnotationModel {
  readonly points: readonly AnnotationPoint[]
  readonly lineColor?: string | undefined
  readonly lineWidth?: number | undefined
  readonly lineType?: LineType
}

export const isDrawablePolygon = ({ points }: PolygonModel) =>
  points.length > 0 &&
  points.every(ring => ring.length >= 3 && ring.every(isValidCoordinatePair)) &&
  holesInsideOuterRing(points)
export const isDrawableLine = ({ points }: PolylineModel) => points.length >= 2 && points.every(isValidCoordinatePair)
