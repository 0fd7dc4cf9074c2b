import { type RefObject, useEffect, useEffectEvent } from 'react'

/**
 * Moves the focus into something that opens over the map, for screen readers and keyboards. When it closes, the focus
 * returns to the previous element if that still exists.
 */
export function useFocusInside(place: RefObject<HTMLElement | null>, onEscape: () => void): void {
  const leave = useEffectEvent(onEscape)
  useEffect(() => {
    const { activeElement } = document
    const opened = place.current
    const first = opened?.querySelector<HTMLElement>('section, [role="status"]')
    if (!opened || !first) return
    first.tabIndex = -1
    first.focus({ preventScroll: true })
    const press = ({ key }: KeyboardEvent) => key === 'Escape' && leave()
    opened.addEventListener('keydown', press)
    return () => {
      opened.removeEventListener('keydown', press)
      const isLeft = opened.contains(document.activeElement) || document.activeElement === document.body
      if (isLeft && activeElement instanceof HTMLElement) activeElement.focus({ preventScroll: true })
    }
  }, [place])
}
