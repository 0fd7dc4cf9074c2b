const idleMs = 120

/**
 * Calls `onEnd` when scrolling has ended. iOS before 26.2 has no `scrollend` event. There, scrolling counts as ended
 * after a short time without scroll events. Returns a function that removes the listener.
 */
export function subscribeToScrollEnd(scroller: HTMLElement, onEnd: () => void): () => void {
  if ('onscrollend' in scroller) {
    scroller.addEventListener('scrollend', onEnd)
    return () => scroller.removeEventListener('scrollend', onEnd)
  }
  // Without this declaration, TypeScript considers the following code unreachable.
  const element: HTMLElement = scroller
  let timer: ReturnType<typeof setTimeout> | undefined
  const onScroll = () => {
    clearTimeout(timer)
    timer = setTimeout(onEnd, idleMs)
  }
  element.addEventListener('scroll', onScroll, { passive: true })
  return () => {
    clearTimeout(timer)
    element.removeEventListener('scroll', onScroll)
  }
}
