import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

const endTolerancePx = 24
/**
 * Within this time after a touch, wheel or key event, scrolling counts as done by the user. Each such scroll event
 * restarts the time.
 */
const userScrollMs = 300
const userInputs = ['touchmove', 'wheel', 'keydown'] as const
/** Within this time after the list has scrolled to its end, Safari may scroll it up again because of layout changes. */
const settlingMs = 300

/**
 * Keeps the end of a growing list in view until the user scrolls up. Ignores scrolling by the browser itself, which
 * happens when the content gets shorter and during a smooth scroll to new messages.
 */
export function useAutoScrollToEnd(scroller: RefObject<HTMLElement | null>, count: number): void {
  const isAtEnd = useRef(true)
  const previousCount = useRef(count)

  useLayoutEffect(() => {
    const view = scroller.current
    const content = view?.firstElementChild
    if (!view || !content) return
    let lastPx = 0
    let heightPx = 0
    let scrolledToEndAtMs = Number.NEGATIVE_INFINITY
    const savePosition = () => {
      lastPx = view.scrollTop
      heightPx = view.scrollHeight - view.clientHeight
    }
    const scrollToEnd = () => {
      view.scrollTop = view.scrollHeight
      scrolledToEndAtMs = performance.now()
      savePosition()
    }
    let userInputAtMs = Number.NEGATIVE_INFINITY
    const saveInputTime = () => {
      userInputAtMs = performance.now()
    }
    const onScroll = () => {
      // Ignore scroll events caused by `scrollToEnd`: they say nothing about what the user wants to see.
      if (view.scrollTop === lastPx) return
      const isUp = view.scrollTop < lastPx
      const previousHeightPx = heightPx
      savePosition()
      const nowMs = performance.now()
      const isByUser = nowMs - userInputAtMs < userScrollMs
      const isSettling = nowMs - scrolledToEndAtMs < settlingMs
      if (isByUser) saveInputTime()
      if (heightPx - lastPx < endTolerancePx) isAtEnd.current = true
      // Stop following the end if the user has scrolled up. The browser also scrolls up by itself, but only when the
      // height changes, or shortly after the list has scrolled to its end.
      else if (isUp && (isByUser || (heightPx === previousHeightPx && !isSettling))) isAtEnd.current = false
      else if (isUp && isAtEnd.current) scrollToEnd()
    }
    const resizeObserver = new ResizeObserver(() => {
      if (isAtEnd.current) scrollToEnd()
    })
    resizeObserver.observe(content)
    resizeObserver.observe(view)
    view.addEventListener('scroll', onScroll, { passive: true })
    for (const type of userInputs) view.addEventListener(type, saveInputTime, { passive: true })
    return () => {
      resizeObserver.disconnect()
      view.removeEventListener('scroll', onScroll)
      for (const type of userInputs) view.removeEventListener(type, saveInputTime)
    }
  }, [scroller])

  useEffect(() => {
    const view = scroller.current
    const isNew = count > previousCount.current
    previousCount.current = count
    if (!view || !isNew || isAtEnd.current) return
    isAtEnd.current = true
    // Jump close to the end first, so that only the last screen is scrolled smoothly.
    const endPx = view.scrollHeight - view.clientHeight
    view.scrollTop = Math.max(view.scrollTop, endPx - view.clientHeight)
    const prefersReducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches
    view.scrollTo({ top: endPx, behavior: prefersReducedMotion ? 'instant' : 'smooth' })
  }, [scroller, count])
}
