import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { AppFailure } from './failure'
import { failed, type Loadable, loading, ready } from './state'

/**
 * Loads data for a component, and returns it with a function that reloads it. A reload aborts the request in flight, as does
 * covering or closing the page. An uncovered page only loads what is still missing: outdoors, a reload might fail.
 */
export function useLoaded<T>(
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
    setResult(loading)
    try {
      const data = await askNow(signal)
      if (signal.aborted) return
      isLoaded.current = true
      setResult(ready(data))
    } catch (error) {
      if (!signal.aborted) setResult(previous => failed(AppFailure.from(error), previous))
    }
  }, [])
  useEffect(() => {
    if (!isLoaded.current) void load()
    return () => request.current?.abort()
  }, [load])
  return [result, load]
}
