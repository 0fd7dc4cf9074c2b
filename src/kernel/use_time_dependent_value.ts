import { useCallback, useRef, useSyncExternalStore } from 'react'
import { interval, merge } from 'rxjs'
import { AppLifeCycle } from '../platform/life_cycle'
import { useDependency } from './page_context'

const minuteMs = 60_000

interface Reading<T> {
  readonly read: () => T
  readonly now: T
  isOld: boolean
}

/**
 * Returns a value that depends on the time, such as the current date. Reads the value again every minute and when the
 * user returns to the app. The component only renders again if the value has changed.
 */
export function useTimeDependentValue<T>(read: () => T): T {
  const lifeCycle = useDependency(AppLifeCycle)
  const last = useRef<Reading<T>>(undefined)
  const subscribe = useCallback(
    (onChange: () => void) => {
      const ticks = merge(lifeCycle.state.pipe(), interval(minuteMs)).subscribe(() => {
        if (last.current) last.current.isOld = true
        onChange()
      })
      return () => ticks.unsubscribe()
    },
    [lifeCycle],
  )
  return useSyncExternalStore(subscribe, () => {
    const previous = last.current
    // Return the cached value until the next tick: some lists render many times a second, and reading the time is
    // slow.
    if (previous && previous.read === read && !previous.isOld) return previous.now
    const now = read()
    last.current = { read, now: previous && String(previous.now) === String(now) ? previous.now : now, isOld: false }
    return last.current.now
  })
}
