import { useCallback, useEffect, useEffectEvent, useRef, useState } from 'react'
import { AppFailure } from './failure'
import { failed, type Loadable, loading, ready } from './state'

/**
 * What a component loads for itself when it opens, and the way to load it anew. A late answer to an old question is
 * dropped, and nobody is asked on behalf of a page that is covered or gone. One that comes back asks for what it still
 * lacks, and not for what is there: outdoors it might not come a second time.
 */
export function useLoaded<T>(
  ask: (signal: AbortSignal) => Promise<T>,
  /** What is known of it already. */
  known?: T,
): readonly [Loadable<T>, () => Promise<void>] {
  const [answer, setAnswer] = useState<Loadable<T>>({ status: 'loading', data: known })
  const asking = useRef<AbortController>(undefined)
  const isThere = useRef(false)
  const askNow = useEffectEvent(ask)
  const load = useCallback(async () => {
    asking.current?.abort()
    asking.current = new AbortController()
    const { signal } = asking.current
    isThere.current = false
    setAnswer(loading)
    try {
      const data = await askNow(signal)
      if (signal.aborted) return
      isThere.current = true
      setAnswer(ready(data))
    } catch (error) {
      if (!signal.aborted) setAnswer(former => failed(AppFailure.from(error), former))
    }
  }, [])
  useEffect(() => {
    if (!isThere.current) void load()
    return () => asking.current?.abort()
  }, [load])
  return [answer, load]
}
