import { useState } from 'react'
import { SuggestionField, type SuggestionFieldProps } from './suggestion_field'

interface SearchFieldProps extends Omit<SuggestionFieldProps, 'canAdd' | 'error'> {
  /** What is wrong with the text, in words that tell what to do. */
  readonly problemOf: (text: string) => string | undefined
}

/** Adds what the user types once it is sound, such as an email address, or one that is known already. */
export function SearchField({ problemOf, ...field }: SearchFieldProps) {
  const [isTouched, setIsTouched] = useState(false)
  const problem = problemOf(field.value.trim())
  return (
    <SuggestionField
      {...field}
      canAdd={field.value.trim() !== '' && problem === undefined}
      error={isTouched && field.value !== '' ? problem : undefined}
      onValue={typed => {
        setIsTouched(typed !== '')
        field.onValue(typed)
      }}
    />
  )
}
