import text from '../../theme/text.module.css'
import styles from './timer_text.module.css'

export const formatMinutesAndSeconds = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`

/**
 * Shows how long something has been running, such as "1:05". The width is reserved from the start, so that nothing
 * beside the time moves.
 */
export function LiveViewElapsedTime({ label, seconds }: { readonly label: string; readonly seconds: number }) {
  return (
    <span className={`${styles.timer} ${text.bodyLarge}`} role="timer" aria-live="off">
      {label} <span className={styles.figures}>{formatMinutesAndSeconds(seconds)}</span>
    </span>
  )
}
