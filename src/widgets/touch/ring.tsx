import styles from './ring.module.css'

interface RingProps {
  readonly size?: number
  /** For what the user has just touched. Elsewhere short waits never show it. */
  readonly isAtOnce?: boolean
  readonly className?: string | undefined
}

/** Turns where something small is under way. */
export function Ring({ size = 20, isAtOnce = false, className = '' }: RingProps) {
  return (
    <span
      className={`${styles.ring} ${className}`}
      style={{ width: size, height: size }}
      data-at-once={isAtOnce}
      aria-hidden="true"
    />
  )
}
