import { Plus } from 'lucide-react'
import { type KeyboardEvent, useId, useRef, useState } from 'react'
import { Icon } from '../icons/icon'
import { IconButton } from '../touch/button'
import { fieldTexts as texts } from './field_texts'
import { HighlightedText } from './highlighted_text'
import styles from './suggestion_field.module.css'
import { TextField, type TextFieldProps } from './text_field'

interface SuggestionFieldProps extends Omit<TextFieldProps, 'end'> {
  /** Suggestions for the current text. The parent updates them after each `onValue`. */
  readonly suggestions: readonly string[]
  /**
   * Called when the user adds the typed text or a suggestion. `text` has no spaces at its ends. Afterwards, the field
   * is cleared.
   */
  readonly onAdd: (text: string) => void
  /** Whether the typed text may be added. */
  readonly canAdd: boolean
  /** Called when the user tries to add the typed text although `canAdd` is false. */
  readonly onRefused?: () => void
  readonly addButtonTestId?: string
}

/** Text field for adding something to a list: the typed text or a suggestion. */
export function SuggestionField({
  suggestions,
  onAdd,
  canAdd,
  onRefused,
  addButtonTestId,
  value,
  onValue,
  ...field
}: SuggestionFieldProps) {
  const id = useId()
  const input = useRef<HTMLInputElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const [marked, setMarked] = useState(-1)
  const query = value.trim()
  // Filters the suggestions here, too, since they still belong to the previous text until the parent updates them.
  const matching = query === '' ? [] : suggestions.filter(each => each.toLowerCase().includes(query.toLowerCase()))
  const isShown = isOpen && matching.length > 0

  const add = (text: string) => {
    if (text.trim() !== '') onAdd(text.trim())
    onValue('')
    setMarked(-1)
    input.current?.blur()
  }
  const press = (event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step && isShown) {
      event.preventDefault()
      setMarked(Math.min(matching.length - 1, Math.max(-1, marked + step)))
    }
    if (event.key === 'Escape' && isShown) {
      event.stopPropagation()
      setIsOpen(false)
    }
    if (event.key !== 'Enter') return
    event.preventDefault()
    const suggestion = isShown ? matching[marked] : undefined
    if (suggestion !== undefined) add(suggestion)
    else if (canAdd) add(value)
    else onRefused?.()
  }
  return (
    <div className={styles.place} data-invalid={field.error !== undefined}>
      <TextField
        {...field}
        ref={input}
        value={value}
        onValue={typed => {
          setMarked(-1)
          setIsOpen(true)
          onValue(typed)
        }}
        autoComplete="off"
        enterKeyHint="done"
        role="combobox"
        aria-expanded={isShown}
        aria-controls={id}
        aria-autocomplete="list"
        aria-activedescendant={isShown && marked >= 0 ? `${id}_${marked}` : undefined}
        onFocus={() => setIsOpen(true)}
        onBlur={() => setIsOpen(false)}
        onKeyDown={press}
        end={
          <IconButton
            icon={Plus}
            className={styles.add}
            data-testid={addButtonTestId}
            aria-label={texts.add}
            disabled={!canAdd}
            onClick={() => add(value)}
          />
        }
      />
      <div id={id} className={styles.list} role="listbox" aria-label={texts.suggestions} hidden={!isShown}>
        {matching.map((suggestion, index) => (
          <div
            key={suggestion}
            id={`${id}_${index}`}
            className={styles.suggestion}
            role="option"
            tabIndex={-1}
            aria-selected={index === marked}
            // Keeps the focus in the field. Otherwise the list would close before the tap on a suggestion is complete.
            onPointerDown={event => event.preventDefault()}
            onMouseDown={event => event.preventDefault()}
            onClick={() => add(suggestion)}
            onKeyDown={press}
          >
            <HighlightedText text={suggestion} query={query} />
            <Icon of={Plus} size={20} />
          </div>
        ))}
      </div>
    </div>
  )
}
