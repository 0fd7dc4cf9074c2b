import text from '../../theme/text.module.css'
import styles from './text_area.module.css'

interface TextAreaProps {
  readonly label: string
  readonly placeholder: string
  readonly value: string
  readonly onValue: (value: string) => void
  /** If given, the number of used characters is shown. */
  readonly maxLength?: number
  readonly readOnly?: boolean
}

/** Multi-line text field that fills the rest of the page. */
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
