import { useCallback, useRef, useSyncExternalStore } from 'react'
import { interval, merge } from 'rxjs'
import { LifeCycle } from '../platform/life_cycle'
import { useInstance } from './page_context'

const minuteMs = 60_000

/**
 * What a clock says, such as `useClock(phoneToday)`. It goes on while the page stays open, and at once when the user comes
 * back to the app; the page is drawn again only when it says something else.
 */
export function useClock<T>(read: () => T): T {
  const lifeCycle = useInstance(LifeCycle)
  const said = useRef<{ readonly now: T }>(undefined)
  const subscribe = useCallback(
    (look: () => void) => {
      const moments = merge(lifeCycle.state.pipe(), interval(minuteMs)).subscribe(look)
      return () => moments.unsubscribe()
    },
    [lifeCycle],
  )
  return useSyncExternalStore(subscribe, () => {
    const now = read()
    if (!said.current || String(said.current.now) !== String(now)) said.current = { now }
    return said.current.now
  })
}
