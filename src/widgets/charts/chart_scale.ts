import { cumsum, extent } from 'd3-array'
import type { MeasurementUnit } from '../../models/display_options'
import { truncateToPlaces } from '../../utils/units'

// Ranges of chart axes, and the format of their numbers. The last digit at both ends of an axis is even. Then the
// number in the middle of the axis needs no additional decimal.

export interface AxisRange {
  readonly min: number
  readonly max: number
}

/** The values of a chart, one for each position on its horizontal axis. Undefined where nothing was measured. */
export type ChartSeriesValues = readonly (number | undefined)[]

/** Returns the sum of all values up to each position. Undefined where the value is undefined. */
export function calculateRunningTotals(values: ChartSeriesValues): ChartSeriesValues {
  const totals = cumsum(values, value => value ?? 0)
  return values.map((value, at) => (value === undefined ? undefined : totals[at]))
}

/**
 * Axis range for temperatures. With `isCoarse`, the range starts and ends at a multiple of ten. This is meant for
 * charts of a month or more, in which the temperatures vary more.
 */
export function getTemperatureAxisRange(values: ChartSeriesValues, isCoarse = false): AxisRange {
  const [low, high] = bounds(values)
  if (isCoarse) return { min: Math.floor((low - 5) / 10) * 10, max: Math.ceil((high + 5) / 10) * 10 }
  const min = Math.floor(low - 5)
  const max = Math.ceil(high + 5)
  return { min: isOdd(min) ? min - 1 : min, max: isOdd(max) ? max + 1 : max }
}

export function getWindSpeedAxisRange(values: ChartSeriesValues, isCoarse = false): AxisRange {
  const { min, max } = getTemperatureAxisRange(values, isCoarse)
  return { min: Math.max(0, min), max }
}

export function getAirPressureAxisRange(values: ChartSeriesValues, unit: MeasurementUnit): AxisRange {
  const [low, high] = bounds(values)
  if (unit === 'metric') {
    const toTens = (value: number) => Math.max(0, Math.round(value / 10) * 10)
    return { min: toTens(low - 50), max: toTens(high + 50) }
  }
  const toEvenTenths = (value: number) => {
    const tenths = Math.round(truncateToPlaces(1, (value % 1) * 10))
    return Math.floor(value) + (isOdd(tenths) ? tenths + 1 : tenths) / 10
  }
  return { min: toEvenTenths(Math.max(0, low - 0.3)), max: toEvenTenths(high + 0.3) }
}

/** Axis range for amounts of rain or feed. Starts at 0. */
export function getRainOrFeedAxisRange(values: ChartSeriesValues): AxisRange {
  const high = Math.max(0, bounds(values)[1])
  if (high === 0) return { min: 0, max: 0.2 }
  const scale = high < 1 ? 10 : 1
  const steps = Math.ceil(truncateToPlaces(high < 1 ? 1 : 6, high * scale))
  return { min: 0, max: (isOdd(steps) ? steps + 1 : steps) / scale }
}

/** Axis range for numbers of photos, which are always whole. */
export function getPhotoCountAxisRange(values: ChartSeriesValues): AxisRange {
  const high = Math.max(0, bounds(values)[1]) || 100
  return { min: 0, max: isOdd(high) ? high + 1 : high }
}

export const percentAxisRange: AxisRange = { min: 0, max: 100 }

export type AxisLabelFormatter = (value: number, range: AxisRange) => string

export const formatWholeNumberAxisLabel: AxisLabelFormatter = value => String(Math.trunc(value))

/** Inches of mercury need decimals, millibars don't: "29.92", "1013". */
export const formatAirPressureAxisLabel: AxisLabelFormatter = value =>
  value !== 0 && value < 50 ? truncateToPlaces(2, value).toFixed(2) : String(Math.round(value))

export const formatRainOrFeedAxisLabel: AxisLabelFormatter = (value, { max }) =>
  value.toFixed(max <= 1 && value !== 0 ? 1 : 0)

/** Shortens thousands: "999", "1.5k". */
export const formatPhotoCountAxisLabel: AxisLabelFormatter = value =>
  value < 1000 ? String(value) : `${(value / 1000).toFixed(1)}k`

function bounds(values: ChartSeriesValues): [number, number] {
  const [low = 0, high = 0] = extent(values, value => value)
  return [low, high]
}

function isOdd(whole: number): boolean {
  return whole % 2 !== 0
}
