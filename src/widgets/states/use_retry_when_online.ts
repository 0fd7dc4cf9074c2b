import { useEffect, useEffectEvent } from 'react'
import { filter, skip } from 'rxjs'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { useDependency } from '../../kernel/page_context'

/** Retries when the connection is restored. For what isn't data, such as playing a video. Data have their own retries. */
export function useRetryWhenOnline(retry: (() => void) | undefined): void {
  const { online } = useDependency(ConnectivityUseCase)
  const tryAgain = useEffectEvent(() => retry?.())
  useEffect(() => {
    const watching = online.pipe(skip(1), filter(Boolean)).subscribe(() => tryAgain())
    return () => watching.unsubscribe()
  }, [online])
}
