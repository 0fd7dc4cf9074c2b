import { type RefObject, useEffect, useEffectEvent } from 'react'

/**
 * Moves the focus into something that opens over the map, for screen readers and keyboards. When it closes, the focus
 * returns to the previous element if that still exists.
 */
export function useFocusInside(place: RefObject<HTMLElement | null>, onEscape: () => void): void {
  const handleEscape = useEffectEvent(onEscape)
  useEffect(() => {
    const { activeElement } = document
    const opened = place.current
    const first = opened?.querySelector<HTMLElement>('section, [role="status"]')
    if (!opened || !first) return
    first.tabIndex = -1
    first.focus({ preventScroll: true })
    const onKeyDown = ({ key }: KeyboardEvent) => key === 'Escape' && handleEscape()
    opened.addEventListener('keydown', onKeyDown)
    return () => {
      opened.removeEventListener('keydown', onKeyDown)
      const isFocusLost = opened.contains(document.activeElement) || document.activeElement === document.body
      if (isFocusLost && activeElement instanceof HTMLElement) activeElement.focus({ preventScroll: true })
    }
  }, [place])
}
