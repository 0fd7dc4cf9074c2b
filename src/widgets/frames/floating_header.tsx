import { type ReactNode, useLayoutEffect, useRef } from 'react'
import styles from './floating_header.module.css'

interface FloatingHeaderProps {
  /** In sight, but out of use for now. */
  readonly isInert?: boolean
  readonly children: ReactNode
}

/**
 * Lies over the top of a list that stands below it in the same page. It goes up with the list, and comes back as soon as
 * the list is pulled down, wherever that stands. What must not lie under it keeps off by `--header`, its height, and
 * `--header-shown`, as much of it as is in sight.
 */
export function FloatingHeader({ isInert = false, children }: FloatingHeaderProps) {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const page = place.current?.parentElement
    const header = place.current?.firstElementChild
    if (!page || !(header instanceof HTMLElement)) return
    let heightPx = 0
    let hiddenPx = 0
    let lastPx = 0
    const hide = (px: number) => {
      hiddenPx = px
      header.style.translate = `0 ${-px}px`
      page.style.setProperty('--header-shown', `${heightPx - px}px`)
    }
    const scrolled = ({ target: list }: Event) => {
      if (!(list instanceof HTMLElement) || header.contains(list)) return
      const topPx = Math.max(0, list.scrollTop)
      // No finger goes that far at once: the list has been put somewhere, and what was in sight stays there.
      const movedPx = Math.abs(topPx - lastPx) > list.clientHeight ? 0 : topPx - lastPx
      lastPx = topPx
      const px = Math.min(Math.max(0, hiddenPx + movedPx), heightPx, topPx)
      if (px !== hiddenPx) hide(px)
    }
    const measured = new ResizeObserver(() => {
      if (heightPx === header.offsetHeight) return
      heightPx = header.offsetHeight
      page.style.setProperty('--header', `${heightPx}px`)
      hide(0)
    })
    measured.observe(header)
    // A list's scrolling is heard on its way down to it, so the list needn't know of this.
    page.addEventListener('scroll', scrolled, { passive: true, capture: true })
    return () => {
      measured.disconnect()
      page.removeEventListener('scroll', scrolled, { capture: true })
    }
  }, [])
  return (
    <div ref={place} className={styles.place} inert={isInert}>
      <div className={styles.header}>{children}</div>
    </div>
  )
}
