import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

const nearPx = 24
/** What a finger or a wheel has begun rolls on for a while: each step of it makes the next one the reader's as well. */
const handMs = 300
const hands = ['pointerdown', 'touchmove', 'wheel', 'keydown'] as const

/**
 * Keeps the end of a growing list in sight until the reader scrolls up. The browser moves it as well, when something in it
 * gets shorter or while it glides to what is new: that isn't the reader's doing.
 */
export function useEndInSight(scroller: RefObject<HTMLElement | null>, count: number): void {
  const isAtEnd = useRef(true)
  const known = useRef(count)

  useLayoutEffect(() => {
    const view = scroller.current
    const content = view?.firstElementChild
    if (!view || !content) return
    let lastPx = 0
    let heightPx = 0
    const note = () => {
      lastPx = view.scrollTop
      heightPx = view.scrollHeight - view.clientHeight
    }
    const toEnd = () => {
      view.scrollTop = view.scrollHeight
      note()
    }
    let handAtMs = Number.NEGATIVE_INFINITY
    const noteHand = () => {
      handAtMs = performance.now()
    }
    const scrolled = () => {
      // It tells of `toEnd`, which nobody's hand has done.
      if (view.scrollTop === lastPx) return
      const isUp = view.scrollTop < lastPx
      const formerHeightPx = heightPx
      note()
      const isByHand = performance.now() - handAtMs < handMs
      if (isByHand) noteHand()
      if (heightPx - lastPx < nearPx) isAtEnd.current = true
      // Nobody else moves what stays as it is.
      else if (isUp && (isByHand || heightPx === formerHeightPx)) isAtEnd.current = false
      else if (isUp && isAtEnd.current) toEnd()
    }
    const changed = new ResizeObserver(() => {
      if (isAtEnd.current) toEnd()
    })
    changed.observe(content)
    changed.observe(view)
    view.addEventListener('scroll', scrolled, { passive: true })
    for (const hand of hands) view.addEventListener(hand, noteHand, { passive: true })
    return () => {
      changed.disconnect()
      view.removeEventListener('scroll', scrolled)
      for (const hand of hands) view.removeEventListener(hand, noteHand)
    }
  }, [scroller])

  useEffect(() => {
    const view = scroller.current
    const isNew = count > known.current
    known.current = count
    if (!view || !isNew || isAtEnd.current) return
    isAtEnd.current = true
    // Of a long way only the last part is shown.
    const endPx = view.scrollHeight - view.clientHeight
    view.scrollTop = Math.max(view.scrollTop, endPx - view.clientHeight)
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    view.scrollTo({ top: endPx, behavior: isCalm ? 'instant' : 'smooth' })
  }, [scroller, count])
}
