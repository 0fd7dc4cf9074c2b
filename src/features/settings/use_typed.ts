import { type KeyboardEvent, useEffect, useInsertionEffect, useRef, useState } from 'react'
import { AppFailure } from '../../kernel/failure'
import { unclearWords } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'

/** What stands in a field while the user types, until it is saved or refused; else what is known. */
export function useTyped(known: string) {
  const [text, setText] = useState(known)
  const [error, setError] = useState<string>()
  const [isSaving, setIsSaving] = useState(false)
  const last = useRef(known)
  const { refused } = useInstance(SettingsBloc)
  const [field] = useState(() => ({}))
  useInsertionEffect(() => () => void refused.delete(field), [field, refused])
  useEffect(() => {
    // An unfinished word stays, unless the value under it has changed.
    if (last.current !== known) setText(known)
    last.current = known
  }, [known])

  const type = (typed: string) => {
    refused.delete(field)
    setError(undefined)
    setText(typed)
  }
  /** It stays as typed, for the user to mend. */
  const refuse = (reason: string | undefined) => {
    refused.add(field)
    setError(reason)
  }
  const save = async (saving: Promise<void>) => {
    setIsSaving(true)
    try {
      await saving
    } catch (error) {
      setText(known)
      const failure = AppFailure.from(error)
      setError(failure.kind === 'unclear' ? unclearWords(failure) : texts.notSaved)
    }
    setIsSaving(false)
  }
  return { text, type, error, refuse, isSaving, save }
}

/** The keyboard's own button ends the typing. */
export function leaveOnEnter(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key === 'Enter') event.currentTarget.blur()
}
