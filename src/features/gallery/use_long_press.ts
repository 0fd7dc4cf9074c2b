/*
 * Starts a timer on pointer down and reports the photo's GUID if neither a release, a cancellation
 * nor too much movement stops it first. Refs hold the press, so that tracking it doesn't render
 * anything. `hasPressed` links the fired timer to the click handler.
 */
import { type MouseEvent, type PointerEvent, useCallback, useEffect, useMemo, useRef } from 'react'

const longPressMs = 450
const maxMovePx = 10

/**
 * Returns props for an element that contains photos. Reports a long press on a photo, and suppresses the click that
 * follows.
 */
export function useLongPress(isOn: boolean, onPressed: (guid: string) => void) {
  const press = useRef<{ timer: ReturnType<typeof setTimeout>; x: number; y: number }>(undefined)
  const hasPressed = useRef(false)
  const latest = useRef(onPressed)
  // Lets the timer call the newest callback without rebuilding the props on each render.
  latest.current = onPressed
  const cancel = useCallback(() => {
    clearTimeout(press.current?.timer)
    press.current = undefined
  }, [])
  useEffect(() => cancel, [cancel])
  return useMemo(() => {
    if (!isOn) return {}
    return {
      onPointerDown: ({ target, isPrimary, button, clientX: x, clientY: y }: PointerEvent) => {
        cancel()
        // A long press may end without a click. Without this reset, the next tap would be
        // swallowed.
        hasPressed.current = false
        const guid = (target as Element).closest<HTMLElement>('[data-guid]')?.dataset.guid
        if (!guid || !isPrimary || button !== 0) return
        const timer = setTimeout(() => {
          cancel()
          hasPressed.current = true
          latest.current(guid)
        }, longPressMs)
        press.current = { timer, x, y }
      },
      onPointerMove: ({ clientX, clientY }: PointerEvent) => {
        // Moving 6 px across and 8 px down makes exactly 10, which still counts as holding.
        if (press.current && Math.hypot(clientX - press.current.x, clientY - press.current.y) > maxMovePx) cancel()
      },
      onPointerUp: cancel,
      onPointerCancel: cancel,
      onClickCapture: (event: MouseEvent) => {
        if (hasPressed.current) event.stopPropagation()
        hasPressed.current = false
      },
      onContextMenu: (event: MouseEvent) => event.preventDefault(),
    }
  }, [isOn, cancel])
}
