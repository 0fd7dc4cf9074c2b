import { type ReactNode, useDeferredValue, useLayoutEffect, useRef } from 'react'
import { useValue } from '../../kernel/state'
import { onScrollEnd } from '../../platform/scroll_end'
import { type PageController, toPage } from './page_controller'
import styles from './pages.module.css'

interface PagesProps {
  readonly controller: PageController
  readonly count: number
  readonly children: (page: number) => ReactNode
  /** Where the next page lies. Periods that count back from today lie on the left. */
  readonly next?: 'right' | 'left'
  /** Whether a fling turns one page or runs on over several. Either way a page comes to rest whole. */
  readonly fling?: 'one' | 'many'
}

/**
 * Pages side by side that follow the finger and settle on one. Only the page in view and its neighbours exist, so there
 * may be thousands.
 */
export function Pages({ controller, count, children, next = 'right', fling = 'one' }: PagesProps) {
  const row = useRef<HTMLDivElement>(null)
  const page = Math.min(useValue(controller.position, toPage), count - 1)
  // The neighbours come when there is time, not while the finger is between two pages. Who jumps needs them at once.
  const former = useDeferredValue(page)
  const centre = Math.abs(page - former) > 1 ? page : Math.min(former, count - 1)
  const first = Math.max(centre - 1, 0)
  const last = Math.min(centre + 1, count - 1)
  useTurning(row, controller)

  const shown = Array.from({ length: last - first + 1 }, (_, index) => first + index)
  return (
    <div ref={row} className={styles.row} dir={next === 'left' ? 'rtl' : 'ltr'} data-fling={fling} tabIndex={-1}>
      <div className={styles.gap} style={{ inlineSize: `${first * 100}%` }} />
      {shown.map(each => (
        <div key={each} className={styles.page} dir="ltr" inert={each !== page}>
          {children(each)}
        </div>
      ))}
      <div className={styles.gap} style={{ inlineSize: `${(count - 1 - last) * 100}%` }} />
    </div>
  )
}

const settlingMs = 300

function useTurning(row: { readonly current: HTMLElement | null }, controller: PageController): void {
  useLayoutEffect(() => {
    const pages = row.current
    if (!pages) return
    // Towards the left the browser counts down from zero.
    const side = getComputedStyle(pages).direction === 'rtl' ? -1 : 1
    const isAt = (page: number) => Math.abs(Math.abs(pages.scrollLeft) - page * pages.clientWidth) < 1
    const scrollTo = (page: number, behavior: ScrollBehavior) =>
      pages.scrollTo({ left: side * page * pages.clientWidth, behavior })

    /** Where the pages go without a finger. */
    let aim: { readonly page: number; readonly isSmooth: boolean } | undefined
    let settling: ReturnType<typeof setTimeout> | undefined
    const letGo = () => {
      clearTimeout(settling)
      aim = undefined
      pages.style.removeProperty('scroll-snap-type')
    }
    const turn = (page: number, isSmooth: boolean) => {
      if (isAt(page)) return letGo()
      aim = { page, isSmooth }
      // Pages that come and go on the way would make the browser snap, and stay, at the first it passes.
      pages.style.scrollSnapType = 'none'
      scrollTo(page, isSmooth ? 'smooth' : 'instant')
    }
    // What still glides from a finger goes on after a turn, and may carry the pages away from where they were sent.
    const arrive = () => {
      if (!aim) return
      if (!isAt(aim.page)) scrollTo(aim.page, 'instant')
      clearTimeout(settling)
      settling = setTimeout(letGo, settlingMs)
    }
    const onScroll = () => {
      const isJumping = aim && !aim.isSmooth
      if (pages.clientWidth > 0 && !isJumping) controller.moved(Math.abs(pages.scrollLeft) / pages.clientWidth)
    }
    // Turning the phone changes the width of what lies before the page. Its height changes while a finger drags it.
    let width = pages.clientWidth
    const resized = new ResizeObserver(() => {
      if (pages.clientWidth === width) return
      width = pages.clientWidth
      turn(controller.page, false)
    })
    resized.observe(pages)
    turn(controller.page, false)
    pages.addEventListener('scroll', onScroll, { passive: true })
    const forgetEnd = onScrollEnd(pages, arrive)
    pages.addEventListener('pointerdown', letGo)
    pages.addEventListener('wheel', letGo, { passive: true })
    const detach = controller.attach(turn)
    return () => {
      detach()
      clearTimeout(settling)
      pages.removeEventListener('scroll', onScroll)
      forgetEnd()
      pages.removeEventListener('pointerdown', letGo)
      pages.removeEventListener('wheel', letGo)
      resized.disconnect()
    }
  }, [row, controller])
}
