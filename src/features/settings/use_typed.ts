import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { AppFailure } from '../../kernel/failure'
import { settingsTexts as texts } from './settings_texts'

/** What stands in a field while the user types, until it is saved or refused; else what is known. */
export function useTyped(known: string) {
  const [text, setText] = useState(known)
  const [error, setError] = useState<string>()
  const [isSaving, setIsSaving] = useState(false)
  const last = useRef(known)
  useEffect(() => {
    // An unfinished word stays, unless the value under it has changed.
    if (last.current !== known) setText(known)
    last.current = known
  }, [known])

  const type = (typed: string) => {
    setError(undefined)
    setText(typed)
  }
  const save = async (saving: Promise<void>) => {
    setIsSaving(true)
    try {
      await saving
    } catch (error) {
      setText(known)
      setError(AppFailure.from(error).kind === 'unclear' ? commonTexts.unclearEndError : texts.notSaved)
    }
    setIsSaving(false)
  }
  return { text, type, error, setError, isSaving, save }
}

/** The keyboard's own button ends the typing. */
export function leaveOnEnter(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key === 'Enter') event.currentTarget.blur()
}
