const restMs = 120

/**
 * Calls `arrive` when scrolling has ended. iOS before 26.2 has no `scrollend` event. There, scrolling counts as ended
 * after a short time without scroll events. Returns a function that removes the listener.
 */
export function subscribeToScrollEnd(scroller: HTMLElement, arrive: () => void): () => void {
  if ('onscrollend' in scroller) {
    scroller.addEventListener('scrollend', arrive)
    return () => scroller.removeEventListener('scrollend', arrive)
  }
  // Without this declaration, TypeScript considers the following code unreachable.
  const old: HTMLElement = scroller
  let timer: ReturnType<typeof setTimeout> | undefined
  const moved = () => {
    clearTimeout(timer)
    timer = setTimeout(arrive, restMs)
  }
  old.addEventListener('scroll', moved, { passive: true })
  return () => {
    clearTimeout(timer)
    old.removeEventListener('scroll', moved)
  }
}
