import { useEffect, useEffectEvent } from 'react'
import { filter } from 'rxjs'
import { AppLifeCycle } from '../platform/life_cycle'
import { useDependency } from './page_context'

/**
 * Calls `begin` when the page becomes visible and when the user returns to the app. Use it to reload data that may be
 * outdated by then. Also calls `begin` when `about` changes.
 */
export function usePageVisibleEffect(begin: () => void, about?: unknown): void {
  const lifeCycle = useDependency(AppLifeCycle)
  const beginNow = useEffectEvent(begin)
  // biome-ignore lint/correctness/useExhaustiveDependencies: subscribing again calls `begin` at once
  useEffect(() => {
    const visits = lifeCycle.state.pipe(filter(state => state === 'resumed')).subscribe(() => beginNow())
    return () => visits.unsubscribe()
  }, [lifeCycle, about])
}
