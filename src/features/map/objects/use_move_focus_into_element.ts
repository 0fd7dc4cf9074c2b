import { type RefObject, useEffect, useEffectEvent } from 'react'

/**
 * Moves the keyboard focus into an element that opens over the map, for users of screen readers and keyboards. When the
 * element closes, the focus returns to where it was before, if that element still exists.
 */
export function useMoveFocusIntoElement(place: RefObject<HTMLElement | null>, onEscape: () => void): void {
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
