import { isOnEarth, type LocationCoordinates } from '../../models/location_coordinates'
import { holesInsideOuterRing } from '../geometry/measurer'

export type LineType = 'solid' | 'dashed' | 'dotted'

/** A corner of a shape. Plain coordinates do; one with a colour is marked by a dot. */
export interface AnnotationPoint extends LocationCoordinates {
  readonly pointColor?: string
  /** The dot's radius in pixels. */
  readonly size?: number
}

interface BaseAnnotationModel {
  readonly id: string
  /** Lets taps through to what lies below. */
  readonly ignoreTapEvents?: boolean
  /** Higher ones lie above. Below 1 the map finds a place itself. */
  readonly zIndex?: number
}

/** Colours are CSS texts, see-through ones too; widths are pixels. */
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
