import { type KeyboardEvent, type RefObject, useEffect, useState } from 'react'
import { TextField, type TextFieldProps } from './text_field'

export interface CheckedFieldProps extends TextFieldProps {
  /** What is wrong with the value. An `error` is said at once and goes before it. */
  readonly problem: string | undefined
  /** The user wants to go on: from then on nothing is left unsaid. */
  readonly isAsked: boolean
}

/** A field of a form. It says what is wrong once the user has left it: half an address isn't wrong yet. */
export function CheckedField({ problem, isAsked, error, onBlur, ...rest }: CheckedFieldProps) {
  const [wasLeft, setWasLeft] = useState(false)
  const isSaid = isAsked || (wasLeft && rest.value !== '')
  return (
    <TextField
      {...rest}
      error={error ?? (isSaid ? problem : undefined)}
      onBlur={event => {
        setWasLeft(true)
        onBlur?.(event)
      }}
    />
  )
}

/**
 * For a form whose button looks switched off until all is there, but can be tapped: it says what is missing, and leads to
 * the first of it.
 */
export function useMissing(form: RefObject<HTMLElement | null>) {
  const [asked, setAsked] = useState(0)
  useEffect(() => {
    if (asked > 0) form.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
  }, [form, asked])
  return { isAsked: asked > 0, ask: () => setAsked(times => times + 1) }
}

/** The key in the corner of the phone's keyboard leads from field to field, and sends the form from the last. */
export function leadOn(event: KeyboardEvent<HTMLFormElement>): void {
  if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return
  const fields = [
    ...event.currentTarget.querySelectorAll<HTMLElement>('input:not([type="checkbox"], [hidden], :disabled)'),
  ]
  const next = fields[fields.indexOf(event.target) + 1]
  if (!next) return
  event.preventDefault()
  next.focus()
}
