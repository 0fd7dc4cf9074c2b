import { type ReactNode, useEffect, useRef } from 'react'
import styles from './swipe_row.module.css'

interface SwipeAction {
  /** Icon and words under the row. */
  readonly content: ReactNode
  readonly color: string
  readonly onSwipe: () => void
}

interface SwipeToActionRowProps {
  /** From left to right. Without it the row only gives way to the other side. */
  readonly toEnd?: SwipeAction | undefined
  readonly toStart: SwipeAction
  readonly children: ReactNode
}

/** The part of its width that a row has to be moved for the swipe to count. */
const countsFrom = 0.3
/** Below that it may still become a tap or a scroll. */
const slackPx = 8

/**
 * A row that can be swiped to either side. It always springs back: who owns the list takes it away. Give what a swipe
 * does a button as well, for those who can't swipe.
 */
export function SwipeToActionRow({ toEnd, toStart, children }: SwipeToActionRowProps) {
  const row = useRef<HTMLDivElement>(null)
  const actions = useRef({ toEnd, toStart })
  useEffect(() => {
    actions.current = { toEnd, toStart }
  })

  useEffect(() => {
    const element = row.current
    if (!element) return
    let start: { readonly x: number; readonly y: number } | undefined
    let moved = 0
    const show = (px: number) => {
      moved = px
      element.style.transform = px === 0 ? '' : `translateX(${px}px)`
      element.parentElement?.setAttribute('data-swiped', px === 0 ? 'no' : px > 0 ? 'end' : 'start')
    }
    const begin = ({ touches }: TouchEvent) => {
      const touch = touches.length === 1 ? touches[0] : undefined
      start = touch && { x: touch.clientX, y: touch.clientY }
    }
    const follow = ({ touches }: TouchEvent) => {
      const touch = touches[0]
      if (!start || !touch) return
      const aside = touch.clientX - start.x
      if (moved === 0) {
        const along = Math.abs(touch.clientY - start.y)
        if (Math.max(Math.abs(aside), along) < slackPx) return
        if (along > Math.abs(aside)) start = undefined
      }
      if (!start) return
      element.toggleAttribute('data-dragged', true)
      show(aside > 0 && !actions.current.toEnd ? 0 : aside)
    }
    const end = ({ type }: TouchEvent) => {
      const counts = type === 'touchend' && Math.abs(moved) >= element.clientWidth * countsFrom
      const action = moved > 0 ? actions.current.toEnd : actions.current.toStart
      start = undefined
      element.removeAttribute('data-dragged')
      if (moved === 0) return
      // The colour stays until the row covers it again.
      element.style.transform = ''
      moved = 0
      if (counts) action?.onSwipe()
    }
    const closing = new AbortController()
    const options = { passive: true, signal: closing.signal }
    element.addEventListener('touchstart', begin, options)
    element.addEventListener('touchmove', follow, options)
    element.addEventListener('touchend', end, options)
    element.addEventListener('touchcancel', end, options)
    return () => closing.abort()
  }, [])

  return (
    <div className={styles.place}>
      {toEnd && (
        <div className={styles.end} style={{ background: toEnd.color }} aria-hidden="true">
          {toEnd.content}
        </div>
      )}
      <div className={styles.start} style={{ background: toStart.color }} aria-hidden="true">
        {toStart.content}
      </div>
      <div ref={row} className={styles.row}>
        {children}
      </div>
    </div>
  )
}
