import { type ComponentPropsWithRef, type ReactNode, useId } from 'react'
import text from '../../theme/text.module.css'
import styles from './text_field.module.css'

export interface TextFieldProps extends Omit<ComponentPropsWithRef<'input'>, 'onChange' | 'value' | 'placeholder'> {
  readonly label: string
  readonly value: string
  readonly onValue: (value: string) => void
  /** What is wrong with the value, in words that tell what to do. */
  readonly error?: string | undefined
  /** What helps to fill it in; an error takes its place. */
  readonly help?: string | undefined
  /** A button at its end. */
  readonly end?: ReactNode
}

/** One line of text. Its label moves up when there is something in it. */
export function TextField({ label, value, onValue, error, help, end, id, disabled, ...input }: TextFieldProps) {
  const ownId = useId()
  const fieldId = id ?? ownId
  const isInvalid = error !== undefined
  return (
    <div>
      <div className={styles.field} data-invalid={isInvalid} data-disabled={disabled}>
        <input
          {...input}
          id={fieldId}
          className={styles.input}
          value={value}
          disabled={disabled}
          placeholder=" "
          aria-invalid={isInvalid}
          aria-describedby={`${fieldId}_help`}
          onChange={event => onValue(event.target.value)}
        />
        <label className={styles.label} htmlFor={fieldId}>
          {label}
        </label>
        {end}
      </div>
      <p id={`${fieldId}_help`} className={`${styles.help} ${text.bodySmall}`} data-invalid={isInvalid}>
        {error ?? help}
      </p>
    </div>
  )
}
