import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import styles from './swipe_row.module.css'
import { addTouchDragListener } from './touch_drag_listener'

interface SwipeAction {
  /** Icon and text that appear behind the row while it is swiped. */
  readonly content: ReactNode
  readonly color: string
  readonly onSwipe: () => void
}

interface SwipeToActionRowProps {
  /** Action for a swipe from left to right. Without it, the row can only be swiped to the left. */
  readonly toEnd?: SwipeAction | undefined
  readonly toStart: SwipeAction
  readonly children: ReactNode
}

/** Minimum length of a swipe, as a share of the row's width. */
const minSwipeShare = 0.3

/**
 * Row that the user can swipe to the side to trigger an action. After a swipe, the row always slides back. If the
 * action deletes the row, the parent has to remove it. Offer the same actions as buttons, for users who can't swipe.
 */
export function SwipeToActionRow({ toEnd, toStart, children }: SwipeToActionRowProps) {
  const row = useRef<HTMLDivElement>(null)
  const actionFor = useEffectEvent((moved: number) => (moved > 0 ? toEnd : toStart))

  useEffect(() => {
    const element = row.current
    if (!element) return
    let moved = 0
    return addTouchDragListener(element, {
      isMeant: (x, y) => Math.abs(x) >= Math.abs(y),
      onMove: x => {
        moved = x > 0 && !actionFor(x) ? 0 : x
        element.toggleAttribute('data-dragged', true)
        element.style.transform = `translateX(${moved}px)`
        element.parentElement?.setAttribute('data-swiped', moved === 0 ? 'no' : moved > 0 ? 'end' : 'start')
      },
      onEnd: isDone => {
        element.removeAttribute('data-dragged')
        // `data-swiped` isn't reset, so that the action's color stays visible until the row has slid back over it.
        element.style.transform = ''
        if (!isDone || Math.abs(moved) < element.clientWidth * minSwipeShare) return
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
