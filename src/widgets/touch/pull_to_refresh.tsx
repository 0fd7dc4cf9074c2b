import { RotateCw } from 'lucide-react'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { commonTexts } from '../../kernel/common_texts'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { Icon } from '../icons/icon'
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
/** Below that it may still become a tap or a swipe to the side. */
const slackPx = 8

/**
 * A disc that follows the finger when the list is pulled down at its top, and turns while it loads anew. The list itself
 * stays where it is, so that nothing but the disc has to be painted, and its scrolling waits for no script.
 */
export function PullToRefresh({ scroller, onRefresh }: PullToRefreshProps) {
  const feedback = useInstance(Feedback)
  const disc = useRef<HTMLDivElement>(null)
  const latest = useRef(onRefresh)
  latest.current = onRefresh
  const [isRefreshing, setIsRefreshing] = useState(false)

  useEffect(() => {
    const list = scroller.current
    if (!list || isRefreshing) return
    let start: { x: number; y: number } | undefined
    let pulledPx = 0

    const show = (px: number) => {
      pulledPx = px
      disc.current?.style.setProperty('--pulled', String(px))
      disc.current?.toggleAttribute('data-ready', px >= releaseAtPx)
    }
    const begin = ({ touches }: TouchEvent) => {
      const touch = touches.length === 1 ? touches[0] : undefined
      start = touch && { x: touch.clientX, y: touch.clientY }
    }
    const follow = ({ touches }: TouchEvent) => {
      const touch = touches[0]
      if (!start || !touch) return
      const down = touch.clientY - start.y
      if (pulledPx === 0) {
        const aside = Math.abs(touch.clientX - start.x)
        if (Math.max(down, -down, aside) < slackPx) return
        // Asked only now: where the list stands costs time to find out while it changes.
        if (down < aside || list.scrollTop > 0) start = undefined
      }
      if (start) show(Math.min(furthestPx, Math.max(1, (down - slackPx) * 0.6)))
    }
    const end = ({ type }: TouchEvent) => {
      const isWanted = type === 'touchend' && pulledPx >= releaseAtPx
      start = undefined
      if (pulledPx > 0) show(0)
      if (!isWanted) return
      setIsRefreshing(true)
      feedback.forgetMessage()
      // On a dead line the user may want to pull again before anybody has given up.
      const limit = new Promise(resolve => setTimeout(resolve, patienceMs))
      void Promise.race([latest.current(), limit]).finally(() => setIsRefreshing(false))
    }

    const closing = new AbortController()
    const options = { passive: true, signal: closing.signal }
    list.addEventListener('touchstart', begin, options)
    list.addEventListener('touchmove', follow, options)
    list.addEventListener('touchend', end, options)
    list.addEventListener('touchcancel', end, options)
    return () => closing.abort()
  }, [scroller, isRefreshing, feedback])

  return (
    <div ref={disc} className={styles.disc} data-refreshing={isRefreshing} role="status">
      <Icon of={RotateCw} />
      {isRefreshing && <span className={styles.said}>{commonTexts.loading}</span>}
    </div>
  )
}
