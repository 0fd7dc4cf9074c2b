import styles from './announcement.module.css'

/** Told by screen readers when it changes; nobody sees it. */
export function Announcement({ text }: { readonly text: string }) {
  return (
    <p className={styles.said} role="status">
      {text}
    </p>
  )
}
