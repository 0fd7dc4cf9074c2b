import { useEffect, useEffectEvent } from 'react'
import { filter } from 'rxjs'
import { LifeCycle } from '../platform/life_cycle'
import { useInstance } from './page_context'

/**
 * For what may be old by now: when the page comes into sight, and when the user comes back to it from outside the app.
 * Begins at once as well when the page turns to something else, if it says what it is `about`.
 */
export function useVisits(begin: () => void, about?: unknown): void {
  const lifeCycle = useInstance(LifeCycle)
  const beginNow = useEffectEvent(begin)
  // biome-ignore lint/correctness/useExhaustiveDependencies: something else is asked for at once
  useEffect(() => {
    const visits = lifeCycle.state.pipe(filter(state => state === 'resumed')).subscribe(() => beginNow())
    return () => visits.unsubscribe()
  }, [lifeCycle, about])
}
