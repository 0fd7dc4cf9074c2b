import { useMemo } from 'react'
import { sameValue } from '../../utils/same_value'

/**
 * Knows what is on its way to the cloud. Who has stopped waiting for that may leave the page without being asked about it,
 * and hears how it ends.
 */
export function useSaving() {
  return useMemo(() => {
    let sent: { readonly what: unknown } | undefined
    return {
      isSaving: (what: unknown): boolean => sent !== undefined && sameValue(sent.what, what),
      follow<T>(what: unknown, work: Promise<T>): Promise<T> {
        const present = { what }
        sent = present
        const end = () => {
          if (sent === present) sent = undefined
        }
        work.then(end, end)
        return work
      },
    }
  }, [])
}
