import { type ReactNode, useMemo } from 'react'
import { chartColors } from './chart_colors'
import { ChartFrame } from './chart_frame'
import {
  createChartLineSvgPaths,
  getVerticalPositionOfValue,
  pointPositions,
  splitChartLineAtGaps,
} from './chart_geometry'
import {
  type AxisLabelFormatter,
  type AxisRange,
  type ChartSeriesValues,
  formatWholeNumberAxisLabel,
} from './chart_scale'
import { ShadedChartLines } from './shaded_chart_lines'
import type { XAxisPoint } from './x_axis_points'

interface LineSeries {
  readonly name: string
  readonly values: ChartSeriesValues
}

interface LineChartProps {
  readonly title: string
  readonly points: readonly XAxisPoint[]
  /**
   * Up to three lines. The first one is drawn on top. When the user touches the chart, the first line's value is
   * shown largest.
   */
  readonly series: readonly LineSeries[]
  readonly range: AxisRange
  /** Formats a value with its unit. `index` is its index, for details such as the wind direction at that time. */
  readonly format: (value: number, index: number) => string
  readonly unit: string
  readonly axisText?: AxisLabelFormatter
  /** `WindDirectionArrows` or `PressureTrendIcons`. */
  readonly marks?: ReactNode
}

const colors = [chartColors.main, chartColors.second, chartColors.third]

/** Line chart of values over time, such as temperature, wind and gusts, humidity or air pressure. */
export function LineChart(props: LineChartProps) {
  const { title, points, series, range, format, unit, axisText = formatWholeNumberAxisLabel, marks } = props
  const positions = useMemo(() => pointPositions(points.length), [points.length])
  const lines = useMemo(
    () =>
      series
        .map(({ values }, at) => ({
          color: colors[at] ?? chartColors.third,
          ...createChartLineSvgPaths(splitChartLineAtGaps(values, positions, range)),
        }))
        .reverse(),
    [series, positions, range],
  )
  const readingsAt = (index: number) =>
    series.map(({ name, values }, at) => {
      const value = values[index]
      const color = colors[at] ?? chartColors.third
      if (value === undefined) return { name, color, text: undefined, y: undefined }
      return { name, color, text: format(value, index), y: getVerticalPositionOfValue(value, range) }
    })
  return (
    <ChartFrame
      title={title}
      points={points}
      positions={positions}
      range={range}
      axisText={axisText}
      unit={unit}
      hasData={series.some(({ values }) => values.some(value => value !== undefined))}
      legend={series.length > 1 ? series.map(({ name }, at) => ({ name, color: colors[at] ?? chartColors.third })) : []}
      marks={marks}
      readingsAt={readingsAt}
    >
      <ShadedChartLines lines={lines} />
    </ChartFrame>
  )
}
