import { useEffect, useState } from 'react'
import { interval, merge } from 'rxjs'
import { LifeCycle } from '../platform/life_cycle'
import { useInstance } from './page_context'

const minuteMs = 60_000

/**
 * What a clock says, such as `useClock(phoneToday)`. It goes on while the page stays open, and at once when the user comes
 * back to the app; the page is drawn again only when it says something else. Give it a stable function.
 */
export function useClock<T>(read: () => T): T {
  const lifeCycle = useInstance(LifeCycle)
  const [said, setSaid] = useState(read)
  useEffect(() => {
    const moments = merge(lifeCycle.state.pipe(), interval(minuteMs)).subscribe(() => {
      const now = read()
      setSaid(former => (String(former) === String(now) ? former : now))
    })
    return () => moments.unsubscribe()
  }, [read, lifeCycle])
  return said
}
