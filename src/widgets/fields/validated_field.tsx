import { useState } from 'react'
import { type TextFieldValidator, type ViolatedTextFieldRule, validateAll } from '../../utils/text_field_validator'
import { TextField, type TextFieldProps } from './text_field'

interface ValidatedFieldProps extends TextFieldProps {
  readonly rules: readonly TextFieldValidator[]
  /** The error message for each rule that the text can violate. */
  readonly reasons: Partial<Readonly<Record<ViolatedTextFieldRule, string>>>
}

/** Text field that validates its value as soon as the user has typed something. */
export function ValidatedField({ value, onValue, rules, reasons, error, ...rest }: ValidatedFieldProps) {
  const [isTouched, setIsTouched] = useState(false)
  const reason = isTouched ? validateAll(rules, value) : undefined
  const change = (typed: string) => {
    setIsTouched(true)
    onValue(typed)
  }
  return <TextField {...rest} value={value} onValue={change} error={error ?? (reason && reasons[reason])} />
}
