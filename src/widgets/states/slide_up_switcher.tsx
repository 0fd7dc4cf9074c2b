import { type ReactNode, useState } from 'react'
import styles from './slide_up_switcher.module.css'

interface SlideUpSwitcherProps {
  /** Identifies the content. The animation only runs when this changes. */
  readonly of: string | number
  readonly children: ReactNode
}

/**
 * Animates a change of its content, such as a price: the previous content moves up and out, and the new one comes in
 * from below.
 */
export function SlideUpSwitcher({ of, children }: SlideUpSwitcherProps) {
  const [present, setPresent] = useState({ of, children })
  const [leaving, setLeaving] = useState<typeof present>()
  if (present.of !== of) {
    setLeaving(present)
    setPresent({ of, children })
  } else if (present.children !== children) {
    setPresent({ of, children })
  }
  return (
    <span className={styles.place}>
      {leaving && (
        <span
          key={`from ${leaving.of}`}
          className={styles.leaving}
          aria-hidden
          onAnimationEnd={() => setLeaving(undefined)}
        >
          {leaving.children}
        </span>
      )}
      <span key={of} className={leaving && styles.present}>
        {children}
      </span>
    </span>
  )
}
