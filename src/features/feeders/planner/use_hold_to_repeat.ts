import { useCallback, useEffect, useRef } from 'react'

const repeatDelayMs = 400
const repeatIntervalMs = 100

/**
 * Event handlers for a button that repeats its action while it's held down, such as the − and + buttons next to a
 * number. A click by keyboard or screen reader triggers the action once.
 */
export function useHoldToRepeat(step: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const hasRepeated = useRef(false)
  const stop = useCallback(() => clearTimeout(timer.current), [])
  useEffect(() => stop, [stop])
  const repeat = () => {
    hasRepeated.current = true
    step()
    timer.current = setTimeout(repeat, repeatIntervalMs)
  }
  return {
    onPointerDown: () => {
      hasRepeated.current = false
      stop()
      timer.current = setTimeout(repeat, repeatDelayMs)
    },
    onPointerUp: stop,
    onPointerLeave: stop,
    onPointerCancel: stop,
    onClick: () => {
      stop()
      if (!hasRepeated.current) step()
      hasRepeated.current = false
    },
    // A long press would open the browser's context menu.
    onContextMenu: (event: { preventDefault(): void }) => event.preventDefault(),
  }
}
