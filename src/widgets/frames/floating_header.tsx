import { type ReactNode, useLayoutEffect, useRef } from 'react'
import styles from './floating_header.module.css'

interface FloatingHeaderProps {
  /** Whether the header is visible but can't be used. */
  readonly isInert?: boolean
  readonly children: ReactNode
}

/**
 * Header that covers the top of a list. It scrolls away with the list, and returns as soon as the user scrolls up.
 * The list has to be inside the header's parent element. Elements there that the header must not cover can use two
 * CSS variables: `--header` is the height of the header, `--header-shown` the height of its visible part.
 */
export function FloatingHeader({ isInert = false, children }: FloatingHeaderProps) {
  const container = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const page = container.current?.parentElement
    const header = container.current?.firstElementChild
    if (!page || !(header instanceof HTMLElement)) return
    let heightPx = 0
    let hiddenPx = 0
    let lastPx = 0
    const hide = (px: number) => {
      hiddenPx = px
      header.style.translate = `0 ${-px}px`
      page.style.setProperty('--header-shown', `${heightPx - px}px`)
    }
    const onScroll = ({ target: list }: Event) => {
      if (!(list instanceof HTMLElement) || header.contains(list)) return
      const topPx = Math.max(0, list.scrollTop)
      // Ignore jumps by more than the list's visible height: they aren't caused by the user's finger.
      const movedPx = Math.abs(topPx - lastPx) > list.clientHeight ? 0 : topPx - lastPx
      lastPx = topPx
      const px = Math.min(Math.max(0, hiddenPx + movedPx), heightPx, topPx)
      if (px !== hiddenPx) hide(px)
    }
    const resizeObserver = new ResizeObserver(() => {
      if (heightPx === header.offsetHeight) return
      heightPx = header.offsetHeight
      page.style.setProperty('--header', `${heightPx}px`)
      hide(0)
    })
    resizeObserver.observe(header)
    // Scroll events don't bubble, but the capture phase reaches this parent. So the list needn't know about the header.
    page.addEventListener('scroll', onScroll, { passive: true, capture: true })
    return () => {
      resizeObserver.disconnect()
      page.removeEventListener('scroll', onScroll, { capture: true })
    }
  }, [])
  return (
    <div ref={container} className={styles.place} inert={isInert}>
      <div className={styles.header}>{children}</div>
    </div>
  )
}
