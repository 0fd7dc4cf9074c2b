import { useEffect, useEffectEvent } from 'react'
import { filter, skip } from 'rxjs'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { useInstance } from '../../kernel/page_context'

/** What didn't load is asked for again as soon as the line is back, without a tap. */
export function useRetryWhenBack(retry: (() => void) | undefined): void {
  const { online } = useInstance(ConnectivityUseCase)
  const tryAgain = useEffectEvent(() => retry?.())
  useEffect(() => {
    const watching = online.pipe(skip(1), filter(Boolean)).subscribe(() => tryAgain())
    return () => watching.unsubscribe()
  }, [online])
}
