import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { followDrag } from './follow_drag'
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

/**
 * A row that can be swiped to either side. It always springs back: who owns the list takes it away. Give what a swipe
 * does a button as well, for those who can't swipe.
 */
export function SwipeToActionRow({ toEnd, toStart, children }: SwipeToActionRowProps) {
  const row = useRef<HTMLDivElement>(null)
  const actionFor = useEffectEvent((moved: number) => (moved > 0 ? toEnd : toStart))

  useEffect(() => {
    const element = row.current
    if (!element) return
    let moved = 0
    return followDrag(element, {
      isMeant: (aside, along) => Math.abs(aside) >= Math.abs(along),
      onMove: aside => {
        moved = aside > 0 && !actionFor(aside) ? 0 : aside
        element.toggleAttribute('data-dragged', true)
        element.style.transform = `translateX(${moved}px)`
        element.parentElement?.setAttribute('data-swiped', moved === 0 ? 'no' : moved > 0 ? 'end' : 'start')
      },
      onEnd: isDone => {
        element.removeAttribute('data-dragged')
        // The colour stays until the row covers it again.
        element.style.transform = ''
        if (!isDone || Math.abs(moved) < element.clientWidth * countsFrom) return
        actionFor(moved)?.onSwipe()
      },
    })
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
