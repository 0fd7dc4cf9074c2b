import { SuggestionField } from './suggestion_field'

interface TagFieldProps {
  readonly label: string
  readonly value: string
  readonly onValue: (value: string) => void
  readonly suggestions: readonly string[]
  readonly onAdd: (tag: string) => void
}

export const isValidTag = (word: string): boolean => word.trim().length >= 4

/** Text field for adding an existing or a new tag. */
export function TagField(field: TagFieldProps) {
  return (
    <SuggestionField
      {...field}
      canAdd={isValidTag(field.value)}
      addButtonTestId="add_tag_plus"
      maxLength={24}
      autoCapitalize="words"
      spellCheck={false}
    />
  )
}
