import { useCallback, useRef } from 'react'

/** The same function for as long as the component lives. It does what the latest one does. */
export function useStable(latest: () => void): () => void {
  const now = useRef(latest)
  now.current = latest
  return useCallback(() => now.current(), [])
}
