import type { CSSProperties, ReactNode } from 'react'
import text from '../../theme/text.module.css'
import { Icon } from '../icons/icon'
import { ChartCursor, type FormattedChartValue } from './chart_cursor'
import styles from './chart_frame.module.css'
import type { AxisLabelFormatter, AxisRange } from './chart_scale'
import { ScreenReaderChartTable } from './chart_table'
import { chartTexts } from './chart_texts'
import type { XAxisPoint } from './x_axis_points'

interface LegendEntry {
  readonly name: string
  readonly color: string
}

interface ChartFrameProps {
  /** What the chart shows, for screen readers. */
  readonly title: string
  readonly points: readonly XAxisPoint[]
  /** Horizontal position of each entry of `points`, in percent. */
  readonly positions: readonly number[]
  readonly range: AxisRange
  readonly axisText: AxisLabelFormatter
  /** Shown above the value axis. */
  readonly unit: string
  readonly hasData: boolean
  readonly legend?: readonly LegendEntry[] | undefined
  /** Row of icons above the chart, such as `WindDirectionArrows`. */
  readonly marks?: ReactNode
  /**
   * Returns the values to show for a point on the time axis. `index` is the point's index in `points`. The first
   * value is the most important one.
   */
  readonly readingsAt: (index: number) => readonly FormattedChartValue[]
  /** Header of the column with the `points`, in the table for screen readers. Defaults to "Time". */
  readonly pointsHeader?: string | undefined
  /** The graph, drawn over the grid. */
  readonly children: ReactNode
}

const gridLines = Array.from({ length: 9 }, (_, at) => at * 12.5)

/** Common parts of charts over time: grid, axes, legend, cursor, and a table for screen readers. */
export function ChartFrame(props: ChartFrameProps) {
  const { title, points, positions, range, axisText, unit, hasData, legend = [], marks, readingsAt, children } = props
  return (
    <figure className={styles.chart}>
      {legend.length > 0 && (
        <ul className={`${styles.legend} ${text.bodySmall}`} aria-hidden="true">
          {legend.map(({ name, color }) => (
            <li key={name} style={{ '--color': color } as CSSProperties}>
              {name}
            </li>
          ))}
        </ul>
      )}
      {marks && <div className={styles.marks}>{marks}</div>}
      <div className={styles.plot}>
        <svg className={styles.drawing} viewBox="0 0 100 100" preserveAspectRatio="none" aria-hidden="true">
          <path className={styles.grid} d={gridLines.map(y => `M0,${y}H100`).join('')} />
        </svg>
        {hasData && children}
        {hasData ? (
          <ChartCursor title={title} points={points} positions={positions} readingsAt={readingsAt} />
        ) : (
          <p className={`${styles.noData} ${text.bodyLarge}`}>{chartTexts.noData}</p>
        )}
      </div>
      {hasData && <ValueAxis range={range} axisText={axisText} unit={unit} />}
      <TimeAxis points={points} positions={positions} />
      {hasData && (
        <ScreenReaderChartTable
          title={title}
          points={points}
          readingsAt={readingsAt}
          pointsHeader={props.pointsHeader}
        />
      )}
    </figure>
  )
}

function ValueAxis({ range, axisText, unit }: Pick<ChartFrameProps, 'range' | 'axisText' | 'unit'>) {
  const { min, max } = range
  const middle = axisText((max + min) / 2, range)
  // If all values are the same, only the middle of the axis has a label.
  const labels = max > min ? [axisText(max, range), middle, axisText(min, range)] : ['', middle, '']
  return (
    <>
      <span className={styles.unit} aria-hidden="true">
        {unit}
      </span>
      <div className={styles.values} aria-hidden="true">
        {labels.map((label, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: top, middle and bottom
          <span key={at}>{label}</span>
        ))}
      </div>
    </>
  )
}

function TimeAxis({ points, positions }: Pick<ChartFrameProps, 'points' | 'positions'>) {
  const labels = points.flatMap(({ label, icon }, at) =>
    label || icon ? [{ label, icon, x: positions[at] ?? 0 }] : [],
  )
  const characters = labels.reduce((sum, { label }) => sum + label.length + 1, 0)
  return (
    <div className={styles.times} aria-hidden="true">
      <div style={{ '--characters': characters } as CSSProperties}>
        {labels.map(({ label, icon, x }) => (
          <span key={x} style={{ '--x': `${x}%` } as CSSProperties}>
            {icon ? <Icon of={icon} size={20} /> : label}
          </span>
        ))}
      </div>
    </div>
  )
}
