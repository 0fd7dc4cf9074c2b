import { type ComponentPropsWithRef, type ReactNode, type RefObject, useEffect, useId, useRef } from 'react'
import text from '../../theme/text.module.css'
import styles from './text_field.module.css'

export interface TextFieldProps extends Omit<ComponentPropsWithRef<'input'>, 'onChange' | 'value'> {
  readonly label: string
  readonly value: string
  readonly onValue: (value: string) => void
  /** What is wrong with the value, in words that tell what to do. */
  readonly error?: string | undefined
  /** What helps to fill it in; an error takes its place. */
  readonly help?: string | undefined
  /** False where nothing is ever said of the value, as in a search: then no room is kept for it. */
  readonly hasHelp?: boolean
  /** What belongs to the value and can't be changed here, such as a dial code. */
  readonly start?: string | undefined
  /** A button at its end. */
  readonly end?: ReactNode
}

/**
 * One line of text. Its label moves up when there is something in it. When the value is refused, the focus goes there:
 * what is wrong is heard, and can be mended at once.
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
    id,
    disabled,
    placeholder = ' ',
    ...input
  } = props
  const ownId = useId()
  const fieldId = id ?? ownId
  const isInvalid = error !== undefined
  const place = useRef<HTMLDivElement>(null)
  useRefusedFocus(place, isInvalid)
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
      {hasHelp && (
        <p
          id={`${fieldId}_help`}
          className={`${styles.help} ${text.bodySmall}`}
          data-invalid={isInvalid}
          // Who is typing stays in the field, and hears of it there.
          aria-live="polite"
        >
          {error ?? help}
        </p>
      )}
    </div>
  )
}

/**
 * Of several that are refused at once, the first one gets it. Who is typing in another field keeps it, and so does who
 * has just left this one for something else.
 */
function useRefusedFocus(place: RefObject<HTMLElement | null>, isInvalid: boolean): void {
  const wasInvalid = useRef(isInvalid)
  const isBeingLeft = useRef(false)
  useEffect(() => {
    const leave = () => {
      isBeingLeft.current = true
      setTimeout(() => {
        isBeingLeft.current = false
      })
    }
    const field = place.current
    field?.addEventListener('focusout', leave)
    return () => field?.removeEventListener('focusout', leave)
  }, [place])
  useEffect(() => {
    const isNew = isInvalid && !wasInvalid.current
    wasInvalid.current = isInvalid
    if (!isNew || isBeingLeft.current || document.activeElement?.matches('input, textarea')) return
    place.current?.querySelector('input')?.focus()
  }, [place, isInvalid])
}
