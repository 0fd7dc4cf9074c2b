import { type CSSProperties, type ReactNode, useId, useMemo } from 'react'
import styles from './bar_chart.module.css'
import { chartColors } from './chart_colors'
import { ChartFrame } from './chart_frame'
import {
  barPositions,
  createChartLineSvgPaths,
  getVerticalPositionOfValue,
  mixColors,
  splitChartLineAtGaps,
} from './chart_geometry'
import {
  type AxisLabelFormatter,
  type AxisRange,
  type ChartSeriesValues,
  formatRainOrFeedAxisLabel,
} from './chart_scale'
import { ShadedChartLines } from './shaded_chart_lines'
import type { XAxisPoint } from './x_axis_points'

interface BarColors {
  readonly low: string
  readonly high: string
  readonly line: string
}

interface BarChartProps {
  readonly title: string
  /** Name of the bars' values in the legend. Only needed together with `line`. */
  readonly name?: string
  readonly points: readonly XAxisPoint[]
  /** Header of the column with the `points`, in the table for screen readers. Defaults to "Time". */
  readonly pointsHeader?: string
  readonly values: ChartSeriesValues
  /** A line over the bars, such as a running total. */
  readonly line?: { readonly name: string; readonly values: ChartSeriesValues }
  /** Range of the value axis, which applies to the bars and the line. It has to start at 0. */
  readonly range: AxisRange
  readonly format: (value: number) => string
  readonly unit: string
  readonly axisText?: AxisLabelFormatter
  readonly colors?: BarColors
}

const defaultColors: BarColors = { low: chartColors.main, high: chartColors.second, line: chartColors.second }

/** Bar chart of amounts per period, such as rain, feed or photos. */
export function BarChart(props: BarChartProps) {
  const { title, name = '', points, values, line, range, format, unit, axisText = formatRainOrFeedAxisLabel } = props
  const colors = props.colors ?? defaultColors
  const positions = useMemo(() => barPositions(points.length), [points.length])
  const lines = useMemo(
    () =>
      line && [
        {
          color: colors.line,
          ...createChartLineSvgPaths(splitChartLineAtGaps(line.values, positions, range), 'straight'),
        },
      ],
    [line, positions, range, colors.line],
  )
  const reading = (name: string, color: string, value: number | undefined) => ({
    name,
    color,
    text: value === undefined ? undefined : format(value),
    y: value === undefined ? undefined : getVerticalPositionOfValue(value, range),
  })
  return (
    <ChartFrame
      title={title}
      points={points}
      pointsHeader={props.pointsHeader}
      positions={positions}
      range={range}
      axisText={axisText}
      unit={unit}
      hasData={values.some(value => value !== undefined)}
      legend={
        line && [
          { name, color: colors.low },
          { name: line.name, color: colors.line },
        ]
      }
      readingsAt={index => [
        reading(name, colors.low, values[index]),
        ...(line ? [reading(line.name, colors.line, line.values[index])] : []),
      ]}
    >
      {lines && <ShadedChartLines lines={lines} />}
      <Bars positions={positions} values={values} max={range.max} colors={colors} />
    </ChartFrame>
  )
}

/** Number of color steps from `low` to `high`. There are only a few, so that bars can share a gradient. */
const colorSteps = 10

function Bars(props: {
  positions: readonly number[]
  values: ChartSeriesValues
  max: number
  colors: BarColors
}): ReactNode {
  const { positions, values, max, colors } = props
  const id = useId()
  const shares = values.map(value => Math.min(1, Math.max(0, max > 0 ? (value ?? 0) / max : 0)))
  const stepOf = (share: number) => Math.round(share * colorSteps)
  return (
    <svg className={styles.bars} style={{ '--count': positions.length } as CSSProperties} aria-hidden="true">
      {[...new Set(shares.map(stepOf))].map(step => {
        const color = mixColors(colors.low, colors.high, step / colorSteps)
        return (
          <linearGradient key={step} id={`${id}${step}`} x1="0" y1="1" x2="0" y2="0">
            <stop stopColor={color} stopOpacity="0.2" />
            <stop offset="0.5" stopColor={color} />
          </linearGradient>
        )
      })}
      {shares.map((share, at) => (
        <rect
          key={positions[at]}
          x={`${positions[at]}%`}
          y={`${100 - share * 100}%`}
          height={`${share * 100}%`}
          fill={`url(#${id}${stepOf(share)})`}
        />
      ))}
    </svg>
  )
}
