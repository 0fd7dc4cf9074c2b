import { type KeyboardEvent, useEffect, useInsertionEffect, useRef, useState } from 'react'
import { AppFailure } from '../../kernel/failure'
import { getFailureMessage } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { SettingsBloc } from './settings_bloc'
import { settingsTexts as texts } from './settings_texts'

export function useTextFieldState(savedValue: string) {
  const [text, setText] = useState(savedValue)
  const [error, setError] = useState<string>()
  const [isSaving, setIsSaving] = useState(false)
  const previousSavedValue = useRef(savedValue)
  const { unsavedFields } = useDependency(SettingsBloc)
  const [field] = useState(() => ({}))
  useInsertionEffect(() => () => void unsavedFields.delete(field), [field, unsavedFields])
  useEffect(() => {
    // Keep what the user has typed unless the saved value has changed.
    if (previousSavedValue.current !== savedValue) setText(savedValue)
    previousSavedValue.current = savedValue
  }, [savedValue])

  const type = (typed: string) => {
    unsavedFields.delete(field)
    setError(undefined)
    setText(typed)
  }
  /** Shows an error and keeps the text for the user to correct. */
  const refuse = (reason: string | undefined) => {
    unsavedFields.add(field)
    setError(reason)
  }
  const save = async (saving: Promise<void>) => {
    setIsSaving(true)
    try {
      await saving
    } catch (error) {
      setText(savedValue)
      setError(getFailureMessage(AppFailure.from(error), texts.notSaved))
    }
    setIsSaving(false)
  }
  return { text, type, error, refuse, isSaving, save }
}

/** Takes the focus from the text field when the user presses Enter. Losing the focus saves the text. */
export function removeFocusOnEnterKey(event: KeyboardEvent<HTMLInputElement>): void {
  if (event.key === 'Enter') event.currentTarget.blur()
}
