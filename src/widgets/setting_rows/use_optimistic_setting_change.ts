import { useState } from 'react'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { reportError } from '../../kernel/error_reporting'
import { AppFailure } from '../../kernel/failure'
import { Feedback, getFailureMessage } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useCheckIfVisible } from '../../kernel/use_check_if_visible'
import { settingRowTexts as texts } from './setting_row_texts'

export interface SettingChangeHandlers<T> {
  /** Saves the new value. Must resolve once the row's `value` has changed, and reject if it stays the same. */
  readonly onChange: (value: T) => Promise<unknown>
  /** Returns an error message for a failed change. By default, the row says that the change wasn't saved. */
  readonly explain?: ((failure: AppFailure) => string | undefined) | undefined
  /**
   * Returns the message to show if the change fails after the user has left the page or its tab, or after the row has
   * disappeared. It has to name what wasn't saved. The failure's own explanation replaces it.
   */
  readonly explainLate?: ((failure: AppFailure) => string) | undefined
}

interface Change<T> {
  /** The new value while it is being saved, else the current one. */
  readonly shown: T
  readonly isWaiting: boolean
  readonly errorMessage: string | undefined
  readonly change: (value: T) => Promise<void>
}

/**
 * Optimistic update of a setting: shows the new value immediately, and the previous one again if saving fails. Ignores
 * further changes while one is being saved.
 */
export function useOptimisticSettingChange<T>(
  value: T,
  { onChange, explain, explainLate }: SettingChangeHandlers<NonNullable<T>>,
): Change<T> {
  const { networkStatus } = useDependency(ConnectivityUseCase)
  const feedback = useDependency(Feedback)
  const isVisible = useCheckIfVisible()
  const [chosen, setChosen] = useState<{ readonly value: T }>()
  const [errorMessage, setErrorMessage] = useState<string>()

  const errorMessageOf = (error: unknown): string | undefined => {
    const failure = AppFailure.from(error)
    if (failure.kind === 'cancelled') return undefined
    if (failure.kind === 'unexpected') reportError('saving a setting', error)
    const refusal = explain?.(failure) ?? (networkStatus.value ? texts.notSaved : texts.notSavedOffline)
    return getFailureMessage(failure, refusal)
  }
  const change = async (next: T) => {
    if (chosen || next === undefined || next === null) return
    setChosen({ value: next })
    setErrorMessage(undefined)
    try {
      await onChange(next)
    } catch (error) {
      setErrorMessage(errorMessageOf(error))
      const failure = AppFailure.from(error)
      if (explainLate && failure.kind !== 'cancelled' && !isVisible()) {
        feedback.showMessage(failure.explanation ?? explainLate(failure), { type: 'error', force: true })
      }
    }
    setChosen(undefined)
  }
  return { shown: chosen ? chosen.value : value, isWaiting: chosen !== undefined, errorMessage, change }
}
