import { type ComponentPropsWithRef, useId } from 'react'
import fields from '../../../widgets/fields/text_field.module.css'
import styles from './notes_field.module.css'

interface NotesFieldProps extends Omit<ComponentPropsWithRef<'textarea'>, 'onChange' | 'value'> {
  readonly label: string
  readonly value: string
  readonly onValue: (value: string) => void
}

/** Several lines of text. The field grows with them, up to six. */
export function NotesField({ label, value, onValue, ...area }: NotesFieldProps) {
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
