import { extent, nice, ticks } from 'd3-array'
import { area, line } from 'd3-shape'
import type { MeasurementFormatter } from '../../utils/units'

// Calculations for the weather charts. Each hour has its own column, even if its value is missing.

export const chartHourColumnWidth = 14
export const chartViewBoxHeight = 112

const stepCount = 3

interface Scale {
  readonly low: number
  readonly high: number
}

type Values = readonly (number | undefined)[]

/**
 * Returns the lowest and the highest value. Extends this range if necessary, so that it includes `low` and `high`.
 * Without them, the range is at least 0.1 wide: with a smaller one, several grid lines of a steady air pressure would
 * have the same label. Ignores missing values.
 */
export function getChartValueRange(values: Values, { low, high }: Partial<Scale> = {}): Scale {
  const [least = 0, most = 0] = extent(values, value => value)
  const middle = (least + most) / 2
  return { low: Math.min(least, low ?? middle - 0.05), high: Math.max(most, high ?? middle + 0.05) }
}

export interface ForecastChartAxis extends Scale {
  /** The grid lines, at round numbers in the user's unit. */
  readonly steps: readonly { readonly value: number; readonly label: string }[]
}

/** Extends a scale to the next round numbers in the user's unit. */
export function createForecastChartAxis({ low, high }: Scale, formatter: MeasurementFormatter): ForecastChartAxis {
  const [from, to] = nice(formatter.toDisplayUnit(low), formatter.toDisplayUnit(high), stepCount)
  const numbers = ticks(from, to, stepCount)
  // Of five numbers, only every second one gets a grid line: five labels would overlap if the text is large.
  const steps = numbers
    .filter((_, index) => numbers.length < 5 || index % 2 === 0)
    .map(shown => ({ value: formatter.fromDisplayUnit(shown), label: formatter.formatNumber(shown) }))
  const values = [low, high, ...steps.map(({ value }) => value)]
  return { low: Math.min(...values), high: Math.max(...values), steps }
}

export const getChartHourCenterX = (hour: number): number => (hour + 0.5) * chartHourColumnWidth
export const getChartYPosition = ({ low, high }: Scale, value: number): number =>
  chartViewBoxHeight * (1 - (value - low) / (high - low))

const isDefined = (value: number | undefined): value is number => value !== undefined

export const getChartLinePath = (values: Values, scale: Scale): string =>
  line<number | undefined>()
    .defined(isDefined)
    .x((_, hour) => getChartHourCenterX(hour))
    .y(value => getChartYPosition(scale, value ?? 0))
    .digits(1)(values) ?? ''

export const getChartAreaPath = (values: Values, scale: Scale): string =>
  area<number | undefined>()
    .defined(isDefined)
    .x((_, hour) => getChartHourCenterX(hour))
    .y0(chartViewBoxHeight)
    .y1(value => getChartYPosition(scale, value ?? 0))
    .digits(1)(values) ?? ''
