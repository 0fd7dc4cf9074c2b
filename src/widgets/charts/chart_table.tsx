import type { FormattedChartValue } from './chart_cursor'
import styles from './chart_table.module.css'
import { chartTexts } from './chart_texts'
import type { XAxisPoint } from './x_axis_points'

interface ScreenReaderChartTableProps {
  readonly title: string
  readonly points: readonly XAxisPoint[]
  readonly readingsAt: (index: number) => readonly FormattedChartValue[]
  /** Header of the column with the `points`. Defaults to "Time". */
  readonly pointsHeader?: string | undefined
}

/** Enough rows for the days of a month. With a screen reader, more rows would take too long to listen to. */
const maxRows = 31

/** The chart as a table for screen readers. If there are many points, it only shows every hour or so. */
export function ScreenReaderChartTable({
  title,
  points,
  readingsAt,
  pointsHeader = chartTexts.time,
}: ScreenReaderChartTableProps) {
  const shown = [...points.keys()].filter(at => at % getPointCountPerTableRow(points.length) === 0)
  return (
    <div className={styles.hidden}>
      <table>
        <caption>{title}</caption>
        <thead>
          <tr>
            <th scope="col">{pointsHeader}</th>
            {readingsAt(0).map(({ name }) => (
              <th key={name} scope="col">
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {shown.map(at => (
            <tr key={at}>
              <th scope="row">{points[at]?.title}</th>
              {readingsAt(at).map(({ name, text }) => (
                <td key={name}>{text ?? chartTexts.noData}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

/**
 * Returns how many points there are per table row, for example 3 if only every third point gets a row. The result
 * divides `count` evenly, so that the rows are at full hours or days.
 */
export function getPointCountPerTableRow(count: number): number {
  for (let distance = Math.ceil(count / maxRows); distance < count; distance++) {
    if (count % distance === 0) return distance
  }
  return 1
}
