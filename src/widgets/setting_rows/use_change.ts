import { useState } from 'react'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { AppFailure } from '../../kernel/failure'
import { reportFault } from '../../kernel/faults'
import { unclearWords } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { settingTexts as texts } from './setting_row_texts'

export interface Changing<T> {
  /** Keeps the new value. Ends when the row's `value` is the new one; fails when it stays the old one. */
  readonly onChange: (value: T) => Promise<unknown>
  /** The feature's own words for why a change was refused. Without them the row says that it wasn't saved. */
  readonly explain?: ((failure: AppFailure) => string | undefined) | undefined
}

export interface Change<T> {
  /** What the user has chosen, until it is kept or refused; else the value as it is. */
  readonly shown: T
  readonly isWaiting: boolean
  /** Why the last change didn't last, in a sentence for the user. */
  readonly refusal: string | undefined
  readonly change: (value: T) => Promise<void>
}

/** Shows a new value at once and takes it back when it is refused. One change at a time. */
export function useChange<T>(value: T, { onChange, explain }: Changing<NonNullable<T>>): Change<T> {
  const { signal } = useInstance(ConnectivityUseCase)
  const [chosen, setChosen] = useState<{ readonly value: T }>()
  const [refusal, setRefusal] = useState<string>()

  const reasonOf = (error: unknown): string | undefined => {
    const failure = AppFailure.from(error)
    if (failure.kind === 'cancelled') return undefined
    if (failure.kind === 'unexpected') reportFault('a setting', error)
    if (failure.kind === 'unclear') return unclearWords(failure)
    return explain?.(failure) ?? (signal.value ? texts.notSaved : texts.notSavedOffline)
  }
  const change = async (next: T) => {
    if (chosen || next === undefined || next === null) return
    setChosen({ value: next })
    setRefusal(undefined)
    try {
      await onChange(next)
    } catch (error) {
      setRefusal(reasonOf(error))
    }
    setChosen(undefined)
  }
  return { shown: chosen ? chosen.value : value, isWaiting: chosen !== undefined, refusal, change }
}
