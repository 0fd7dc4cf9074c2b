import { type ReactNode, useState } from 'react'
import styles from './slide_up_switcher.module.css'

interface SlideUpSwitcherProps {
  /** Tells one content from the next. With the same one, changes show on the spot. */
  readonly of: string | number
  readonly children: ReactNode
}

/** The old content leaves upwards while the new one comes from below, as when a price changes. */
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
      <span key={of} className={styles.present}>
        {children}
      </span>
    </span>
  )
}
