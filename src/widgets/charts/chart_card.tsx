import type { ReactNode } from 'react'
import text from '../../theme/text.module.css'
import styles from './chart_card.module.css'

interface ChartCardProps {
  readonly title: string
  /** Explains the chart, such as how its values are measured. */
  readonly note?: string | undefined
  /** A small button beside the title. */
  readonly action?: ReactNode
  readonly children: ReactNode
}

/** Card with a chart and its title. The background is dark enough for the chart's colors. */
export function ChartCard({ title, note, action, children }: ChartCardProps) {
  return (
    <section className={styles.card}>
      <div className={styles.head}>
        <h2 className={text.titleMedium}>{title}</h2>
        {action}
      </div>
      <div className={styles.ground}>{children}</div>
      {note && <p className={text.bodySmall}>{note}</p>}
    </section>
  )
}
