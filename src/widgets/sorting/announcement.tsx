import styles from '../../theme/unseen.module.css'

/** Told by screen readers when it changes; nobody sees it. */
export function Announcement({ text }: { readonly text: string }) {
  return (
    <p className={styles.unseen} role="status">
      {text}
    </p>
  )
}
