import { type RefObject, useEffect, useEffectEvent } from 'react'

/**
 * What opens over the map takes the focus: who only hears the page, or has only keys, goes on in it. When it closes, they
 * are where they came from, if that is still there.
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
