import { useCallback, useEffect, useRef } from 'react'

/**
 * Returns a function that tells whether this component is still visible. Call it after an `await`: the user may have
 * opened another tab or page meanwhile.
 */
export function useCheckIfVisible(): () => boolean {
  const isVisible = useRef(false)
  // React also runs the cleanup function when another page covers this one.
  useEffect(() => {
    isVisible.current = true
    return () => {
      isVisible.current = false
    }
  }, [])
  return useCallback(() => isVisible.current, [])
}
