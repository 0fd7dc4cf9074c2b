import { useEffect, useEffectEvent, useState } from 'react'
import { filter, skip } from 'rxjs'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { useDependency } from '../../kernel/page_context'

export function useRetryWhenOnline(retry: (() => void) | undefined): void {
  const { online } = useDependency(ConnectivityUseCase)
  const tryAgain = useEffectEvent(() => retry?.())
  useEffect(() => {
    const watching = online.pipe(skip(1), filter(Boolean)).subscribe(() => tryAgain())
    return () => watching.unsubscribe()
  }, [online])
}

/** If an automatic retry fails within this time, its error counts as the same error as before. */
const sameErrorMs = 60_000

/** The errors that automatic retries have hidden, with the time of the retry. */
const hiddenErrors = new Map<string, number>()

/**
 * Retries when the connection is restored. Returns the ARIA role of the error: `alert`, so that screen readers announce
 * it, or undefined if an automatic retry has just failed with the same error. Otherwise, they would announce it again
 * and again while the connection comes and goes.
 */
export function useErrorRoleWithAutomaticRetry(error: string, retry: (() => void) | undefined): 'alert' | undefined {
  const [isRepeated] = useState(() => performance.now() - (hiddenErrors.get(error) ?? -sameErrorMs) < sameErrorMs)
  // An error after a retry by the user is announced again.
  useEffect(() => void hiddenErrors.delete(error), [error])
  useRetryWhenOnline(
    retry &&
      (() => {
        hiddenErrors.set(error, performance.now())
        retry()
      }),
  )
  return retry && !isRepeated ? 'alert' : undefined
}
