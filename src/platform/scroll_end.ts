const restMs = 120

/** Calls when a scroller has come to rest. iPhones tell it only since iOS 26.2; for the others it is a short silence. */
export function onScrollEnd(scroller: HTMLElement, arrive: () => void): () => void {
  if ('onscrollend' in scroller) {
    scroller.addEventListener('scrollend', arrive)
    return () => scroller.removeEventListener('scrollend', arrive)
  }
  // TypeScript takes every browser to be a new one, and this line for one that is never reached.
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
