import { isOnEarth, type LocationCoordinates } from '../../models/location_coordinates'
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
  /** Lets taps through to what lies below. */
  readonly ignoreTapEvents?: boolean
  /** Higher ones lie above. If it is below 1 or missing, the map assigns one. */
  readonly zIndex?: number
}

/** Colors are CSS colors and may be transparent. Widths are in pixels. */
export interface PolygonModel extends BaseAnnotationModel {
  /** The outline, then the holes. */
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
  points.length > 0 && points.every(ring => ring.length >= 3 && ring.every(isOnEarth)) && holesInsideOuterRing(points)
export const isDrawableLine = ({ points }: PolylineModel) => points.length >= 2 && points.every(isOnEarth)
