import { useEffect } from 'react'
import { filter } from 'rxjs'
import { LifeCycle } from '../platform/life_cycle'
import { useInstance } from './page_context'

/** For what may be old by now: when the page comes into sight, and when the user comes back to it from outside the app. */
export function useVisits(begin: () => void): void {
  const lifeCycle = useInstance(LifeCycle)
  useEffect(() => {
    const visits = lifeCycle.state.pipe(filter(state => state === 'resumed')).subscribe(begin)
    return () => visits.unsubscribe()
  }, [begin, lifeCycle])
}
