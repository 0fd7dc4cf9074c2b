import { useEffect, useEffectEvent } from 'react'
import { filter } from 'rxjs'
import { AppLifeCycle } from '../platform/life_cycle'
import { useDependency } from './page_context'

/**
 * Calls `effect` when the page becomes visible and when the user returns to the app. Use it to reload data that may be
 * outdated by then. Also calls `effect` when `dependency` changes.
 */
export function usePageVisibleEffect(effect: () => void, dependency?: unknown): void {
  const lifeCycle = useDependency(AppLifeCycle)
  const runEffect = useEffectEvent(effect)
  // biome-ignore lint/correctness/useExhaustiveDependencies: subscribing again calls `effect` at once
  useEffect(() => {
    const visits = lifeCycle.state.pipe(filter(state => state === 'resumed')).subscribe(() => runEffect())
    return () => visits.unsubscribe()
  }, [lifeCycle, dependency])
}
