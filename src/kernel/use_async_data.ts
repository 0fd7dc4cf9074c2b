import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { AppFailure } from './failure'
import { createLoadedState, createLoadFailedState, createLoadingState, type Loadable } from './state'

/**
 * Loads data for a component, and returns the data with a function that reloads it. A request in flight is aborted by a
 * reload, and when the page is closed or covered by another page. When the page becomes visible again, it only loads
 * data that is still missing, since a reload might fail on a bad connection.
 */
export function useAsyncData<T>(
  ask: (signal: AbortSignal) => Promise<T>,
  /** Data to show until the response arrives. */
  initial?: T,
): readonly [Loadable<T>, () => Promise<void>] {
  const [result, setResult] = useState<Loadable<T>>({ status: 'loading', data: initial })
  const request = useRef<AbortController>(undefined)
  const isLoaded = useRef(false)
  const askNow = useEffectEvent(ask)
  const load = useCallback(async () => {
    request.current?.abort()
    request.current = new AbortController()
    const { signal } = request.current
    isLoaded.current = false
    setResult(createLoadingState)
    try {
      const data = await askNow(signal)
      if (signal.aborted) return
      isLoaded.current = true
      setResult(createLoadedState(data))
    } catch (error) {
      if (!signal.aborted) setResult(previous => createLoadFailedState(AppFailure.from(error), previous))
    }
  }, [])
  useEffect(() => {
    if (!isLoaded.current) void load()
    return () => request.current?.abort()
  }, [load])
  return [result, load]
}
