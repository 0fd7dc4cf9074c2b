import { useCallback, useRef, useSyncExternalStore } from 'react'
import { interval, merge } from 'rxjs'
import { LifeCycle } from '../platform/life_cycle'
import { useInstance } from './page_context'

const minuteMs = 60_000

interface Reading<T> {
  readonly read: () => T
  readonly now: T
  isOld: boolean
}

/**
 * What a clock says, such as `useClock(phoneToday)`. It goes on while the page stays open, and at once when the user comes
 * back to the app; the page is drawn again only when it says something else.
 */
export function useClock<T>(read: () => T): T {
  const lifeCycle = useInstance(LifeCycle)
  const last = useRef<Reading<T>>(undefined)
  const subscribe = useCallback(
    (look: () => void) => {
      const moments = merge(lifeCycle.state.pipe(), interval(minuteMs)).subscribe(() => {
        if (last.current) last.current.isOld = true
        look()
      })
      return () => moments.unsubscribe()
    },
    [lifeCycle],
  )
  return useSyncExternalStore(subscribe, () => {
    const known = last.current
    // A list that scrolls is drawn many times a second, and to ask a clock takes its time.
    if (known && known.read === read && !known.isOld) return known.now
    const now = read()
    last.current = { read, now: known && String(known.now) === String(now) ? known.now : now, isOld: false }
    return last.current.now
  })
}
