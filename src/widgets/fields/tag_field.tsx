import { SuggestionField } from './suggestion_field'

interface TagFieldProps {
  readonly label: string
  readonly value: string
  readonly onValue: (value: string) => void
  readonly suggestions: readonly string[]
  readonly onAdd: (tag: string) => void
}

/** Whether a word is long enough to mean something. */
export const canBeTag = (word: string): boolean => word.trim().length >= 4

/** Adds a tag: one that exists, or a new one. */
export function TagField(field: TagFieldProps) {
  return (
    <SuggestionField
      {...field}
      canAdd={canBeTag(field.value)}
      addKey="add_tag_plus"
      maxLength={24}
      autoCapitalize="words"
      spellCheck={false}
    />
  )
}
