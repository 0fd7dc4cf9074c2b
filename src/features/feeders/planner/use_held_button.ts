import { useCallback, useEffect, useRef } from 'react'

const beginsAfterMs = 400
const everyMs = 100

/**
 * For a button that goes on while it is held: − and + of a number. Each step goes on from where the last one has led. Keys
 * and readers press it once at a time.
 */
export function useHeldButton(step: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const hasRun = useRef(false)
  const stop = useCallback(() => clearTimeout(timer.current), [])
  useEffect(() => stop, [stop])
  const run = () => {
    hasRun.current = true
    step()
    timer.current = setTimeout(run, everyMs)
  }
  return {
    onPointerDown: () => {
      hasRun.current = false
      stop()
      timer.current = setTimeout(run, beginsAfterMs)
    },
    onPointerUp: stop,
    onPointerLeave: stop,
    onPointerCancel: stop,
    onClick: () => {
      stop()
      if (!hasRun.current) step()
      hasRun.current = false
    },
    // A long press would open the browser's own menu.
    onContextMenu: (event: { preventDefault(): void }) => event.preventDefault(),
  }
}
