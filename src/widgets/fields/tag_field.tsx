import { SuggestionField } from './suggestion_field'

interface TagFieldProps {
  readonly label: string
  readonly value: string
  readonly onValue: (value: string) => void
  readonly suggestions: readonly string[]
  readonly onAdd: (tag: string) => void
  readonly minLength?: number
  readonly maxLength?: number
}

/** Adds a tag: one that exists, or a new one that is long enough to mean something. */
export function TagField({ minLength = 4, maxLength = 24, ...field }: TagFieldProps) {
  return (
    <SuggestionField
      {...field}
      canAdd={field.value.trim().length >= minLength}
      addKey="add_tag_plus"
      maxLength={maxLength}
      autoCapitalize="words"
      spellCheck={false}
    />
  )
}
