import styles from '../../theme/unseen.module.css'

/** Invisible text that screen readers announce when it changes. */
export function Announcement({ text }: { readonly text: string }) {
  return (
    <p className={styles.unseen} role="status">
      {text}
    </p>
  )
}
