import { type ComponentPropsWithRef, type ReactNode, type RefObject, useEffect, useId, useRef } from 'react'
import text from '../../theme/text.module.css'
import styles from './text_field.module.css'

export interface TextFieldProps extends Omit<ComponentPropsWithRef<'input'>, 'onChange' | 'value'> {
  readonly label: string
  readonly value: string
  readonly onValue: (value: string) => void
  /** What is wrong with the value and how to correct it. */
  readonly error?: string | undefined
  /** Hint below the field. An error replaces it. */
  readonly help?: string | undefined
  /** Set this to false if there is never a hint or an error, as in a search. Then no space is reserved for them. */
  readonly hasHelp?: boolean
  /** Fixed text before the value, such as a dialing code. */
  readonly start?: string | undefined
  /** A button at the end of the field. */
  readonly end?: ReactNode
  /** Shown below the field, above the hint or error. */
  readonly children?: ReactNode
}

/**
 * Single-line text field. Its label moves up when there is text. When the value becomes invalid, the field gets the
 * focus, so that screen readers announce the error and the user can correct it.
 */
export function TextField(props: TextFieldProps) {
  const {
    label,
    value,
    onValue,
    error,
    help,
    hasHelp = true,
    start,
    end,
    children,
    id,
    disabled,
    placeholder = ' ',
    ...input
  } = props
  const ownId = useId()
  const fieldId = id ?? ownId
  const isInvalid = error !== undefined
  const place = useRef<HTMLDivElement>(null)
  useFocusOnError(place, isInvalid)
  return (
    <div ref={place}>
      <div className={styles.field} data-invalid={isInvalid} data-disabled={disabled}>
        {start && (
          <span className={styles.start} aria-hidden="true">
            {start}
          </span>
        )}
        <input
          {...input}
          id={fieldId}
          className={styles.input}
          value={value}
          disabled={disabled}
          placeholder={placeholder}
          aria-invalid={isInvalid}
          aria-describedby={`${fieldId}_help`}
          onChange={event => onValue(event.target.value)}
        />
        <label className={styles.label} htmlFor={fieldId}>
          {label}
        </label>
        {end}
      </div>
      {children}
      {hasHelp && (
        <p
          id={`${fieldId}_help`}
          className={`${styles.help} ${text.bodySmall}`}
          data-invalid={isInvalid}
          // Makes screen readers announce an error while the user is typing in this field. Otherwise they would only
          // announce it when the field gets the focus.
          aria-live="polite"
        >
          {error ?? help}
        </p>
      )}
    </div>
  )
}

/**
 * Focuses the field when it becomes invalid. If several fields become invalid at once, the first one gets the focus.
 * Does nothing while the user is typing in another field or leaving this one.
 */
function useFocusOnError(place: RefObject<HTMLElement | null>, isInvalid: boolean): void {
  const wasInvalid = useRef(isInvalid)
  const isLosingFocus = useRef(false)
  useEffect(() => {
    const onFocusOut = () => {
      isLosingFocus.current = true
      setTimeout(() => {
        isLosingFocus.current = false
      })
    }
    const field = place.current
    field?.addEventListener('focusout', onFocusOut)
    return () => field?.removeEventListener('focusout', onFocusOut)
  }, [place])
  useEffect(() => {
    const isNew = isInvalid && !wasInvalid.current
    wasInvalid.current = isInvalid
    if (!isNew || isLosingFocus.current || document.activeElement?.matches('input, textarea')) return
    place.current?.querySelector('input')?.focus()
  }, [place, isInvalid])
}
