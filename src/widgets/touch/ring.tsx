import styles from './ring.module.css'

/** Turns where something small is under way. Short waits never show it. */
export function Ring({ className = '' }: { readonly className?: string | undefined }) {
  return <span className={`${styles.ring} ${className}`} aria-hidden="true" />
}
