import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

const nearPx = 24

/**
 * Keeps the end of a growing list in sight as long as the reader is there. Whoever has scrolled up isn't moved, unless
 * there is something new.
 */
export function useEndInSight(scroller: RefObject<HTMLElement | null>, count: number): void {
  const isAtEnd = useRef(true)
  const known = useRef(count)

  useLayoutEffect(() => {
    const view = scroller.current
    const content = view?.firstElementChild
    if (!view || !content) return
    let lastPx = 0
    let widthPx = view.clientWidth
    const scrolled = () => {
      const leftPx = view.scrollHeight - view.clientHeight - view.scrollTop
      // What has grown since the last word of the browser isn't the reader's doing, nor what a turned phone has moved.
      if (leftPx < nearPx) isAtEnd.current = true
      else if (view.scrollTop < lastPx && view.clientWidth === widthPx) isAtEnd.current = false
      lastPx = view.scrollTop
    }
    const changed = new ResizeObserver(() => {
      widthPx = view.clientWidth
      if (isAtEnd.current) view.scrollTop = view.scrollHeight
    })
    changed.observe(content)
    changed.observe(view)
    view.addEventListener('scroll', scrolled, { passive: true })
    return () => {
      changed.disconnect()
      view.removeEventListener('scroll', scrolled)
    }
  }, [scroller])

  useEffect(() => {
    const view = scroller.current
    const isNew = count > known.current
    known.current = count
    if (!view || !isNew || isAtEnd.current) return
    // Of a long way only the last part is shown.
    const endPx = view.scrollHeight - view.clientHeight
    view.scrollTop = Math.max(view.scrollTop, endPx - view.clientHeight)
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    view.scrollTo({ top: endPx, behavior: isCalm ? 'instant' : 'smooth' })
  }, [scroller, count])
}
