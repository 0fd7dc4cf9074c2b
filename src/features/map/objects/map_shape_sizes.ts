import { lineLength, polygonArea } from '../../../map_sdk/geometry/measurer'
import type { MeasurementUnit } from '../../../models/display_options'
import {
  getMapShapeKind,
  type MapShape,
  type MapShapeKind,
  type MapShapePoints,
} from '../../../models/map_objects/map_shape'
import { mapShapeTexts as texts } from './map_shape_texts'

const squareMetersInAcre = 4046.8564224
const perMeter = { yards: 1.0936133, feet: 3.2808399, miles: 0.00062137119, meters: 1, kilometers: 0.001 }
export type DistanceUnit = keyof typeof perMeter

/**
 * Returns the units in which the user can view a distance. The units of the user's own measurement system come first.
 */
export const getSelectableDistanceUnits = (system: MeasurementUnit): readonly DistanceUnit[] =>
  system === 'metric' ? ['meters', 'kilometers', 'yards', 'feet', 'miles'] : ['yards', 'feet', 'miles']

export const getMapShapeAcres = (shape: MapShapePoints): number => polygonArea(shape) / squareMetersInAcre

export const formatDistance = (meters: number, unit: DistanceUnit): string =>
  `${(meters * perMeter[unit]).toFixed(2)} ${texts.units[unit].toLowerCase()}`

export const formatAreaInAcres = (squareMeters: number): string =>
  texts.acres((squareMeters / squareMetersInAcre).toFixed(2))

export const formatLengthInMetersOrYards = (meters: number, system: MeasurementUnit): string =>
  system === 'metric' ? texts.metres(meters.toFixed(2)) : texts.yards((meters * perMeter.yards).toFixed(2))

/** The length of a line or the size of an area, with its unit. */
export const formatMapShapeSize = (kind: MapShapeKind, shape: MapShapePoints, system: MeasurementUnit): string =>
  kind === 'area'
    ? formatAreaInAcres(polygonArea(shape))
    : formatLengthInMetersOrYards(lineLength(shape[0] ?? []), system)

/** The size of a drawing in square meters, or its length in meters. */
export type MapShapeSize = { readonly area: number } | { readonly length: number }

export const getMapShapeSize = (tool: MapShape): MapShapeSize =>
  getMapShapeKind(tool) === 'area' ? { area: polygonArea(tool.shape) } : { length: lineLength(tool.shape[0] ?? []) }

/**
 * Returns the size for analytics events: areas in acres, lines in yards or meters, depending on the user's settings.
 */
export function getMapShapeSizeForAnalytics(size: MapShapeSize, system: MeasurementUnit): number {
  if ('area' in size) return size.area / squareMetersInAcre
  return system === 'metric' ? size.length : size.length * perMeter.yards
}
