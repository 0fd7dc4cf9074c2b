import { type MouseEvent, type PointerEvent, useCallback, useEffect, useMemo, useRef } from 'react'

const longMs = 450
const slackPx = 10

/** Props for what holds photos: hears of one that is pressed for a while. The tap that such a press ends with is none. */
export function useLongPress(isOn: boolean, onPressed: (guid: string) => void) {
  const press = useRef<{ timer: ReturnType<typeof setTimeout>; x: number; y: number }>(undefined)
  const hasPressed = useRef(false)
  const latest = useRef(onPressed)
  latest.current = onPressed
  const forget = useCallback(() => {
    clearTimeout(press.current?.timer)
    press.current = undefined
  }, [])
  useEffect(() => forget, [forget])
  return useMemo(() => {
    if (!isOn) return {}
    return {
      onPointerDown: ({ target, isPrimary, button, clientX: x, clientY: y }: PointerEvent) => {
        forget()
        hasPressed.current = false
        const guid = (target as Element).closest<HTMLElement>('[data-guid]')?.dataset.guid
        if (!guid || !isPrimary || button !== 0) return
        const timer = setTimeout(() => {
          forget()
          hasPressed.current = true
          latest.current(guid)
        }, longMs)
        press.current = { timer, x, y }
      },
      onPointerMove: ({ clientX, clientY }: PointerEvent) => {
        if (press.current && Math.hypot(clientX - press.current.x, clientY - press.current.y) > slackPx) forget()
      },
      onPointerUp: forget,
      onPointerCancel: forget,
      onClickCapture: (event: MouseEvent) => {
        if (hasPressed.current) event.stopPropagation()
        hasPressed.current = false
      },
      onContextMenu: (event: MouseEvent) => event.preventDefault(),
    }
  }, [isOn, forget])
}
