import { type ComponentPropsWithRef, useId } from 'react'
import styles from './multiline_field.module.css'
import fields from './text_field.module.css'

interface LinesFieldProps extends Omit<ComponentPropsWithRef<'textarea'>, 'onChange' | 'value'> {
  readonly label: string
  readonly value: string
  readonly onValue: (value: string) => void
}

/** Multi-line text field that grows with its text, up to six lines. */
export function MultilineField({ label, value, onValue, ...area }: LinesFieldProps) {
  const id = useId()
  return (
    <div className={fields.field}>
      <textarea
        {...area}
        id={id}
        className={`${fields.input} ${styles.area}`}
        value={value}
        placeholder=" "
        rows={2}
        onChange={event => onValue(event.target.value)}
      />
      <label className={fields.label} htmlFor={id}>
        {label}
      </label>
    </div>
  )
}
