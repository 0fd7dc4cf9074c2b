import styles from './suggestion_field.module.css'

interface HighlightTextProps {
  readonly text: string
  readonly query: string
}

/** Text whose part that matches the query is highlighted. Renders nothing if there is no match. */
export function HighlightedText({ text, query }: HighlightTextProps) {
  const at = text.toLowerCase().indexOf(query.toLowerCase())
  if (at < 0) return null
  const end = at + query.length
  return (
    <span className={styles.text}>
      {text.slice(0, at)}
      <mark className={styles.match}>{text.slice(at, end)}</mark>
      {text.slice(end)}
    </span>
  )
}
