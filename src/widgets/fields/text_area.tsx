import text from '../../theme/text.module.css'
import styles from './text_area.module.css'

interface TextAreaProps {
  readonly label: string
  readonly placeholder: string
  readonly value: string
  readonly onValue: (value: string) => void
  /** Tells how much of it is used. */
  readonly maxLength?: number
  readonly readOnly?: boolean
}

/** Room for a few sentences: all that the page has left. */
export function TextArea({ label, value, onValue, maxLength, ...rest }: TextAreaProps) {
  return (
    <label className={styles.field}>
      <span className={text.titleMedium}>{label}</span>
      <textarea
        {...rest}
        className={styles.area}
        value={value}
        maxLength={maxLength}
        onChange={event => onValue(event.target.value)}
      />
      {maxLength !== undefined && (
        <span className={`${styles.count} ${text.bodySmall}`} aria-hidden="true">
          {value.length}/{maxLength}
        </span>
      )}
    </label>
  )
}
