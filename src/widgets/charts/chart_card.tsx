import type { ReactNode } from 'react'
import text from '../../theme/text.module.css'
import styles from './chart_card.module.css'

interface ChartCardProps {
  readonly title: string
  /** What the chart doesn't say itself, such as how its values came about. */
  readonly note?: string | undefined
  /** A small button beside the title. */
  readonly action?: ReactNode
  readonly children: ReactNode
}

/** A chart with its title, on ground dark enough for its colours. */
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
