import type { Reading } from './chart_cursor'
import type { ChartPlace } from './chart_places'
import styles from './chart_table.module.css'
import { chartTexts } from './chart_texts'

interface ChartTableProps {
  readonly title: string
  readonly places: readonly ChartPlace[]
  readonly readingsAt: (place: number) => readonly Reading[]
  /** What the places are, when they aren't times. */
  readonly placesAre?: string
}

/** Nobody listens to more rows than a month has days. */
const mostRows = 31

/** The chart for those who can't see it. Where points are dense it tells of each hour or so. */
export function ChartTable({ title, places, readingsAt, placesAre = chartTexts.time }: ChartTableProps) {
  const shown = [...places.keys()].filter(at => at % rowDistance(places.length) === 0)
  return (
    <div className={styles.hidden}>
      <table>
        <caption>{title}</caption>
        <thead>
          <tr>
            <th scope="col">{placesAre}</th>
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
              <th scope="row">{places[at]?.title}</th>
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

/** The rows must fall on full hours and days, so the distance divides the whole. */
export function rowDistance(count: number): number {
  for (let distance = Math.ceil(count / mostRows); distance < count; distance++) {
    if (count % distance === 0) return distance
  }
  return 1
}
