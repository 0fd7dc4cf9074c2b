import { RotateCw } from 'lucide-react'
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { waitMilliseconds } from '../../utils/wait_milliseconds'
import { Icon } from '../icons/icon'
import styles from './pull_to_refresh.module.css'
import { addTouchDragListener, dragTolerancePx } from './touch_drag_listener'

interface PullToRefreshProps {
  /** The scroll container. This component is placed over its top, so both need the same positioned parent. */
  readonly scroller: RefObject<HTMLElement | null>
  /** Reloads the list. This function must show errors to the user itself, and never reject. */
  readonly onRefresh: () => Promise<unknown>
}

const releaseAtPx = 64
const maxPullPx = 96
const maxRefreshMs = 15_000

/**
 * Reloads a list when the user pulls it down at its top. An icon follows the finger, and rotates during the reload.
 * The list doesn't move, so that only the icon has to be repainted.
 */
export function PullToRefresh({ scroller, onRefresh }: PullToRefreshProps) {
  const feedback = useDependency(Feedback)
  const disc = useRef<HTMLDivElement>(null)
  const refresh = useEffectEvent(onRefresh)
  const [isRefreshing, setIsRefreshing] = useState(false)

  useEffect(() => {
    const list = scroller.current
    if (!list || isRefreshing) return
    let pulledPx = 0
    const show = (px: number) => {
      pulledPx = px
      disc.current?.style.setProperty('--pulled', String(px))
      disc.current?.toggleAttribute('data-ready', px >= releaseAtPx)
    }
    return addTouchDragListener(list, {
      // Reading `scrollTop` can force a layout, so it comes last.
      isMeant: (x, y) => y >= Math.abs(x) && list.scrollTop <= 0,
      onMove: (_, y) => show(Math.min(maxPullPx, Math.max(1, (y - dragTolerancePx) * 0.6))),
      onEnd: isDone => {
        const isWanted = isDone && pulledPx >= releaseAtPx
        show(0)
        if (!isWanted) return
        setIsRefreshing(true)
        feedback.clearMessage()
        // On a dead connection, let the user pull again before the request has timed out.
        void Promise.race([refresh(), waitMilliseconds(maxRefreshMs)]).finally(() => setIsRefreshing(false))
      },
    })
  }, [scroller, isRefreshing, feedback])

  return (
    <div ref={disc} className={styles.disc} data-refreshing={isRefreshing} role="status">
      <Icon of={RotateCw} />
      {isRefreshing && <span className={styles.said}>{commonTexts.loading}</span>}
    </div>
  )
}
