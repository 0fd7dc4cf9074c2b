import { type KeyboardEvent, type RefObject, useEffect, useState } from 'react'
import { TextField, type TextFieldProps } from './text_field'

export interface FormTextFieldProps extends TextFieldProps {
  /**
   * What is wrong with the value. Shown once the user has left the field. An `error` is shown at once, and takes
   * precedence.
   */
  readonly problem: string | undefined
  /** Whether the user has tried to submit the form. Then all problems are shown. */
  readonly wasSubmitted: boolean
}

/**
 * Text field that reports a problem only after the user has left it. An address that is still being typed, for example,
 * isn't wrong yet.
 */
export function FormTextField({ problem, wasSubmitted, error, onBlur, ...rest }: FormTextFieldProps) {
  const [wasBlurred, setWasBlurred] = useState(false)
  const showsProblem = wasSubmitted || (wasBlurred && rest.value !== '')
  return (
    <TextField
      {...rest}
      error={error ?? (showsProblem ? problem : undefined)}
      onBlur={event => {
        setWasBlurred(true)
        onBlur?.(event)
      }}
    />
  )
}

/**
 * Lets a form show all its problems and focus the first invalid field when the user submits it too early. For forms
 * whose submit button looks disabled until everything is filled in, but can still be tapped.
 */
export function useFormErrorVisibility(form: RefObject<HTMLElement | null>) {
  const [attempts, setAttempts] = useState(0)
  useEffect(() => {
    if (attempts > 0) form.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
  }, [form, attempts])
  return { wasSubmitted: attempts > 0, showMissing: () => setAttempts(count => count + 1) }
}

/** Makes Enter on the phone's keyboard go to the next field. In the last field, it submits the form. */
export function focusNextFieldOnEnter(event: KeyboardEvent<HTMLFormElement>): void {
  if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return
  const fields = [
    ...event.currentTarget.querySelectorAll<HTMLElement>('input:not([type="checkbox"], [hidden], :disabled)'),
  ]
  const next = fields[fields.indexOf(event.target) + 1]
  if (!next) return
  event.preventDefault()
  next.focus()
}
