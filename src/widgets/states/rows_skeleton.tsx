import { ShaderProgressWidget } from './placeholders_and_shimmering_skeletons'
import styles from './rows_skeleton.module.css'

const rows = [1, 2, 3, 4, 5, 6]

/** Skeleton for a list of rows. */
export function RowsSkeleton() {
  return (
    <ShaderProgressWidget>
      {rows.map(row => (
        <div key={row} className={styles.row} />
      ))}
    </ShaderProgressWidget>
  )
}
