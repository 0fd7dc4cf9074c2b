import { type ReactNode, useMemo } from 'react'
import { chartColors } from './chart_colors'
import { ChartFrame } from './chart_frame'
import { heightOf, linePaths, pointPositions, stretchesOf } from './chart_geometry'
import type { ChartPlace } from './chart_places'
import { type AxisRange, type AxisText, type Values, wholeAxisText } from './chart_scale'
import { Lines } from './lines'

interface LineSeries {
  readonly name: string
  readonly values: Values
}

interface LineChartProps {
  readonly title: string
  readonly places: readonly ChartPlace[]
  /** The first one lies on top and is the one that a finger asks for; up to three. */
  readonly series: readonly LineSeries[]
  readonly range: AxisRange
  /** Writes a value with its unit. The place is for what only belongs to one, such as where the wind blew to. */
  readonly format: (value: number, place: number) => string
  readonly unit: string
  readonly axisText?: AxisText
  /** `WindMarks` or `TrendMarks`. */
  readonly marks?: ReactNode
}

const colors = [chartColors.main, chartColors.second, chartColors.third]

/** How something went up and down: temperature, wind with its gusts, humidity, air pressure. */
export function LineChart(props: LineChartProps) {
  const { title, places, series, range, format, unit, axisText = wholeAxisText, marks } = props
  const positions = useMemo(() => pointPositions(places.length), [places.length])
  const lines = useMemo(
    () =>
      series
        .map(({ values }, at) => ({
          color: colors[at] ?? chartColors.third,
          ...linePaths(stretchesOf(values, positions, range)),
        }))
        .reverse(),
    [series, positions, range],
  )
  const readingsAt = (place: number) =>
    series.map(({ name, values }, at) => {
      const value = values[place]
      const color = colors[at] ?? chartColors.third
      if (value === undefined) return { name, color, text: undefined, y: undefined }
      return { name, color, text: format(value, place), y: heightOf(value, range) }
    })
  return (
    <ChartFrame
      title={title}
      places={places}
      positions={positions}
      range={range}
      axisText={axisText}
      unit={unit}
      hasData={series.some(({ values }) => values.some(value => value !== undefined))}
      legend={series.length > 1 ? series.map(({ name }, at) => ({ name, color: colors[at] ?? chartColors.third })) : []}
      marks={marks}
      readingsAt={readingsAt}
    >
      <Lines lines={lines} />
    </ChartFrame>
  )
}
