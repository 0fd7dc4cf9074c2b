import TextField, { type TextFieldProps } from '@mui/material/TextField'
import { useState } from 'react'
import { type TextFieldValidator, type ValidatorReason, validateAll } from '../utils/text_field_validator'

interface ValidatedFieldProps extends Omit<TextFieldProps, 'value' | 'onChange' | 'error' | 'helperText'> {
  readonly value: string
  readonly onValue: (value: string) => void
  readonly rules: readonly TextFieldValidator[]
  /** The form's words for what can be wrong. */
  readonly reasons: Partial<Readonly<Record<ValidatorReason, string>>>
  readonly maxLength: number
}

/** A text field that says what is wrong as soon as the user has typed something into it, and never before. */
export function ValidatedField({ value, onValue, rules, reasons, maxLength, slotProps, ...rest }: ValidatedFieldProps) {
  const [isTouched, setIsTouched] = useState(false)
  const reason = isTouched ? validateAll(rules, value) : undefined
  return (
    <TextField
      {...rest}
      value={value}
      onChange={event => {
        setIsTouched(true)
        onValue(event.target.value)
      }}
      error={reason !== undefined}
      helperText={(reason && reasons[reason]) ?? ' '}
      slotProps={{ ...slotProps, htmlInput: { maxLength, ...slotProps?.htmlInput } }}
    />
  )
}
