import { maxIndex, minIndex } from 'd3-array'
import { useMemo } from 'react'
import { chartColors } from './chart_colors'
import { ChartFrame } from './chart_frame'
import {
  type ChartPoint,
  createChartLineSvgPaths,
  getVerticalPositionOfValue,
  getVerticalPositionOnCurve,
  pointPositions,
  splitChartLineAtGaps,
} from './chart_geometry'
import {
  type AxisLabelFormatter,
  type AxisRange,
  type ChartSeriesValues,
  formatWholeNumberAxisLabel,
} from './chart_scale'
import { chartTexts } from './chart_texts'
import { ShadedChartLines } from './shaded_chart_lines'
import type { XAxisPoint } from './x_axis_points'

interface DayExtremes {
  readonly high: number | undefined
  readonly low: number | undefined
}

interface HighLowTemperatureChartProps {
  readonly title: string
  readonly points: readonly XAxisPoint[]
  /** The hourly temperatures. */
  readonly values: ChartSeriesValues
  /** The highest and the lowest temperature of each day. `values` contains the same number of hours for each day. */
  readonly days: readonly DayExtremes[]
  /** Highest and lowest temperature of the day before the first one in `days`. The lines start at these values. */
  readonly dayBefore?: DayExtremes
  readonly range: AxisRange
  readonly format: (value: number) => string
  readonly unit: string
  readonly axisText?: AxisLabelFormatter
}

/** Chart of hourly temperatures, with a line through the daily highs and another one through the daily lows. */
export function HighLowTemperatureChart(props: HighLowTemperatureChartProps) {
  const { title, points, values, days, dayBefore, range, format, unit, axisText = formatWholeNumberAxisLabel } = props
  const positions = useMemo(() => pointPositions(points.length), [points.length])
  const hoursPerDay = points.length / days.length

  const highs = useMemo(
    () => extremeSpots(values, positions, days, dayBefore, 'high', range),
    [values, positions, days, dayBefore, range],
  )
  const lows = useMemo(
    () => extremeSpots(values, positions, days, dayBefore, 'low', range),
    [values, positions, days, dayBefore, range],
  )
  const lines = useMemo(
    () => [
      { color: chartColors.second, ...createChartLineSvgPaths(highs) },
      { color: chartColors.main, ...createChartLineSvgPaths(splitChartLineAtGaps(values, positions, range)) },
      { color: chartColors.third, ...createChartLineSvgPaths(lows) },
    ],
    [highs, lows, values, positions, range],
  )
  const readingsAt = (index: number) => {
    const day = days[Math.floor(index / hoursPerDay)]
    const x = positions[index] ?? 0
    const reading = (name: string, color: string, value: number | undefined, y: number | undefined) => ({
      name,
      color,
      text: value === undefined ? undefined : format(value),
      y: value === undefined ? undefined : y,
    })
    const value = values[index]
    return [
      reading(
        chartTexts.average,
        chartColors.main,
        value,
        value === undefined ? undefined : getVerticalPositionOfValue(value, range),
      ),
      reading(chartTexts.high, chartColors.second, day?.high, heightAt(highs, x)),
      reading(chartTexts.low, chartColors.third, day?.low, heightAt(lows, x)),
    ]
  }
  return (
    <ChartFrame
      title={title}
      points={points}
      positions={positions}
      range={range}
      axisText={axisText}
      unit={unit}
      hasData={values.some(value => value !== undefined)}
      legend={[
        { name: chartTexts.high, color: chartColors.second },
        { name: chartTexts.average, color: chartColors.main },
        { name: chartTexts.low, color: chartColors.third },
      ]}
      readingsAt={readingsAt}
    >
      <ShadedChartLines lines={lines} />
    </ChartFrame>
  )
}

function extremeSpots(
  values: ChartSeriesValues,
  positions: readonly number[],
  days: readonly DayExtremes[],
  dayBefore: DayExtremes | undefined,
  kind: keyof DayExtremes,
  range: AxisRange,
): readonly ChartPoint[][] {
  const hoursPerDay = positions.length / days.length
  const extremeIndex = kind === 'high' ? maxIndex : minIndex
  const corners = days.map((_, day) => {
    const from = Math.round(day * hoursPerDay)
    const extremeHour = extremeIndex(values.slice(from, Math.round((day + 1) * hoursPerDay)), value => value)
    // Places the point at noon if the day has no hourly values.
    return positions[from + (extremeHour < 0 ? Math.floor(hoursPerDay / 2) : extremeHour)] ?? 50
  })
  const first = positions[0] ?? 0
  const end = positions.at(-1) ?? 100
  const dailyValues = days.map(day => day[kind])
  // Extends the lines to both edges of the chart.
  const stretches = splitChartLineAtGaps(
    [dayBefore?.[kind] ?? dailyValues[0], ...dailyValues, dailyValues.at(-1)],
    [first, ...corners, end],
    range,
  )
  return stretches.map(spots => spots.filter((spot, at) => spot.x !== spots[at + 1]?.x))
}

function heightAt(stretches: readonly ChartPoint[][], x: number): number | undefined {
  for (const spots of stretches) {
    const height = getVerticalPositionOnCurve(spots, x)
    if (height !== undefined) return height
  }
}
