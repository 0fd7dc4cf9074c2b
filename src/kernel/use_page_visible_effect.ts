import { useEffect, useEffectEvent } from 'react'
import { filter } from 'rxjs'
import { AppLifeCycle } from '../platform/life_cycle'
import { useDependency } from './page_context'

/**
 * Calls `effect` when the page becomes visible and when the user returns to the app. Use it to reload data that may be
 * outdated by then. Also calls `effect` when `dependency` changes. The signal is aborted before the next call, and when
 * the page is closed or covered by another page.
 */
export function usePageVisibleEffect(effect: (signal: AbortSignal) => void, dependency?: unknown): void {
  const lifeCycle = useDependency(AppLifeCycle)
  const runEffect = useEffectEvent(effect)
  // biome-ignore lint/correctness/useExhaustiveDependencies: subscribing again calls `effect` at once
  useEffect(() => {
    let latest = new AbortController()
    const visits = lifeCycle.state.pipe(filter(state => state === 'resumed')).subscribe(() => {
      latest.abort()
      latest = new AbortController()
      runEffect(latest.signal)
    })
    return () => {
      visits.unsubscribe()
      latest.abort()
    }
  }, [lifeCycle, dependency])
}
