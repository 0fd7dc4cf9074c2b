import type { ReactNode } from 'react'
import styles from './dot_widget.module.css'

interface DotProps {
  readonly isShown: boolean
  /** What the dot tells, for those who can't see it. */
  readonly label: string
  readonly children: ReactNode
}

/** A small dot on an icon: there is something new behind it. */
export function DotWidget({ isShown, label, children }: DotProps) {
  return (
    <span className={styles.marked}>
      {children}
      {isShown && <span className={styles.dot} role="img" aria-label={label} />}
    </span>
  )
}
