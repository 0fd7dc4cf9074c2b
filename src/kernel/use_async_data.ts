import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { AppFailure } from './failure'
import { createLoadedState, createLoadFailedState, createLoadingState, type Loadable } from './state'

/**
 * Loads data for a component. Returns the data and a function that reloads it. The request is aborted when the page
 * is closed or covered by another page. When the page becomes visible again, only missing data is loaded, since a
 * reload might fail on a bad connection.
 */
export function useAsyncData<T>(
  fetchData: (signal: AbortSignal) => Promise<T>,
  initial?: T,
): readonly [Loadable<T>, () => Promise<void>] {
  const [result, setResult] = useState<Loadable<T>>({ status: 'loading', data: initial })
  const request = useRef<AbortController>(undefined)
  const isLoaded = useRef(false)
  const fetchNow = useEffectEvent(fetchData)
  const load = useCallback(async () => {
    request.current?.abort()
    request.current = new AbortController()
    const { signal } = request.current
    isLoaded.current = false
    setResult(createLoadingState)
    try {
      const data = await fetchNow(signal)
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
