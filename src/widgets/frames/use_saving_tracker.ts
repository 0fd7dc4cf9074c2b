import { useMemo } from 'react'
import { isDeepEqual } from '../../utils/is_deep_equal'

/**
 * Remembers which change is being sent to the server. If users stop waiting for the response, they can leave the page
 * without being asked about unsaved changes, and see the result later.
 */
export function useSavingTracker() {
  return useMemo(() => {
    let pending: { readonly what: unknown } | undefined
    return {
      isSaving: (what: unknown): boolean => pending !== undefined && isDeepEqual(pending.what, what),
      track<T>(what: unknown, work: Promise<T>): Promise<T> {
        const current = { what }
        pending = current
        const clear = () => {
          if (pending === current) pending = undefined
        }
        work.then(clear, clear)
        return work
      },
    }
  }, [])
}
