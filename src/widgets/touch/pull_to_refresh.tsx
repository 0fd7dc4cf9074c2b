import { RotateCw } from 'lucide-react'
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { pause } from '../../utils/pause'
import { Icon } from '../icons/icon'
import { followDrag, slackPx } from './follow_drag'
import styles from './pull_to_refresh.module.css'

interface PullToRefreshProps {
  /** The element whose content is pulled. This one lies over its top, so both need the same positioned parent. */
  readonly scroller: RefObject<HTMLElement | null>
  /** Never fails: whoever loads tells the user how it went. */
  readonly onRefresh: () => Promise<void>
}

const releaseAtPx = 64
const furthestPx = 96
const patienceMs = 15_000

/**
 * A disc that follows the finger when the list is pulled down at its top, and turns while it loads anew. The list itself
 * stays where it is, so that nothing but the disc has to be painted, and its scrolling waits for no script.
 */
export function PullToRefresh({ scroller, onRefresh }: PullToRefreshProps) {
  const feedback = useInstance(Feedback)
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
    return followDrag(list, {
      // Where the list stands costs time to find out while it changes: it comes last.
      isMeant: (aside, down) => down >= Math.abs(aside) && list.scrollTop <= 0,
      onMove: (_, down) => show(Math.min(furthestPx, Math.max(1, (down - slackPx) * 0.6))),
      onEnd: isDone => {
        const isWanted = isDone && pulledPx >= releaseAtPx
        show(0)
        if (!isWanted) return
        setIsRefreshing(true)
        feedback.forgetMessage()
        // On a dead line the user may want to pull again before anybody has given up.
        void Promise.race([refresh(), pause(patienceMs)]).finally(() => setIsRefreshing(false))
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
