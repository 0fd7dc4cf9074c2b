import {
  type FocusEvent,
  type ReactNode,
  type Ref,
  startTransition,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { HorizontalDotsIndicatorWidget } from '../pager/horizontal_dots_indicator_widget'
import { useDialogAccessibleName } from './dialog_accessible_name'
import { dialogAndSheetTexts as texts } from './dialog_and_sheet_texts'
import { type BottomSheetSnapPoint, MoveBottomSheetContext } from './draggable_sheet_header'
import styles from './flexible_bottom_sheet.module.css'

interface FlexibleBottomSheetPage {
  readonly content: (isFullScreen: boolean) => ReactNode
  /** Height that the sheet has until the user pulls it up, as a share of the available height. */
  readonly initialSize?: number
  /**
   * Height that the sheet has until the user pulls it up, in pixels at a text size of 100 %. Overrides `initialSize`.
   */
  readonly height?: number
  /** Whether the sheet can only be pulled up to the height of its content, not to the full screen. */
  readonly isFixed?: boolean
  /** Whether there are dots at the bottom, which show the user that the sheet has other pages. */
  readonly hasPageIndicator?: boolean
}

interface FlexibleBottomSheetProps {
  /** Label for screen readers. */
  readonly label: string
  readonly pages: readonly FlexibleBottomSheetPage[]
  readonly initialPageIndex?: number
  /** Usually a `DraggableSheetHeader`. */
  readonly header: (isFullScreen: boolean) => ReactNode
  /** Content that stays at the bottom of the screen while the sheet moves. */
  readonly footer?: (isFullScreen: boolean) => ReactNode
  readonly onPageChanged?: (index: number) => void
  readonly onClosed?: () => void
  readonly ref?: Ref<{ readonly moveTo: (place: BottomSheetSnapPoint) => void }>
}

const fullScreenPercent = 99
const maxClosedSize = 0.15
/** Distance between a focused control and the footer. */
const focusMarginPx = 8

/**
 * Sheet at the bottom of the screen. The user can pull it up to the full screen, or down to close it. A sheet can
 * have several pages, which the user can swipe while the sheet has its initial size. The sheet is a scroll container
 * that begins with a transparent area as high as the screen. So the browser itself handles dragging, snapping, and
 * scrolling of the content. Open the sheet with `feedback.sheet(…, { frame: 'own' })`, or place it over the content
 * of a page, which then stays usable.
 */
export function FlexibleBottomSheet(props: FlexibleBottomSheetProps) {
  const { label, pages, initialPageIndex = 0, header, footer, onPageChanged, onClosed, ref } = props
  const scroller = useRef<HTMLDivElement>(null)
  const restMarker = useRef<HTMLDivElement>(null)
  const footerArea = useRef<HTMLDivElement>(null)
  const isClosed = useRef(false)
  const [index, setIndex] = useState(initialPageIndex)
  const [isFullScreen, setIsFullScreen] = useState(false)
  const page = pages[index]
  useDialogAccessibleName(label)

  const moveTo = (place: BottomSheetSnapPoint) => {
    const list = scroller.current
    const top = { closed: 0, resting: restMarker.current?.offsetTop ?? 0, full: list?.clientHeight ?? 0 }[place]
    const prefersReducedMotion = matchMedia('(prefers-reduced-motion: reduce)').matches
    list?.scrollTo({ top, behavior: prefersReducedMotion ? 'instant' : 'smooth' })
  }
  useImperativeHandle(ref, () => ({ moveTo }))

  const updatePosition = () => {
    const list = scroller.current
    if (!list || !restMarker.current) return
    const size = list.scrollTop / list.clientHeight
    const restingSize = restMarker.current.offsetTop / list.clientHeight
    const percent = Math.round(size * 100)
    list.toggleAttribute('data-resting', percent === Math.round(restingSize * 100))
    const isFull = percent >= fullScreenPercent
    // Renders the content at low priority, so that it doesn't slow down the drag.
    if (isFull !== list.hasAttribute('data-full')) startTransition(() => setIsFullScreen(isFull))
    list.toggleAttribute('data-full', isFull)
    const wasClosed = isClosed.current
    isClosed.current = size < Math.min(maxClosedSize, restingSize / 2)
    if (isClosed.current && !wasClosed) onClosed?.()
  }
  // The scroll position determines how far the sheet is open. Sets it before the first paint, so that the opening
  // animation ends at the sheet's resting position.
  useLayoutEffect(() => {
    if (scroller.current && restMarker.current) scroller.current.scrollTop = restMarker.current.offsetTop
  }, [])

  /**
   * Scrolls a control out from under the footer when it gets the focus by keyboard. The browser doesn't notice that the
   * footer covers it.
   */
  const uncoverFocused = ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
    const [list, foot] = [scroller.current, footerArea.current]
    if (!list || !foot || foot.contains(target) || target === currentTarget) return
    // Don't scroll if the control got the focus by a tap: the tap would miss the moved control.
    if (!target.matches(':focus-visible')) return
    const coveredPx = target.getBoundingClientRect().bottom + focusMarginPx - foot.getBoundingClientRect().top
    if (coveredPx > 0) list.scrollTo({ top: Math.max(list.clientHeight, list.scrollTop + coveredPx) })
  }

  const turnTo = (next: number) => {
    if (next === index || !pages[next]) return
    setIndex(next)
    onPageChanged?.(next)
  }
  if (!page) return null
  const { initialSize = 0.65, height } = page
  return (
    <MoveBottomSheetContext value={page.isFixed ? undefined : moveTo}>
      <div
        ref={scroller}
        className={styles.scroller}
        style={height === undefined ? { '--share': initialSize } : { '--height': `${height / 16}rem` }}
        onScroll={event => event.target === event.currentTarget && updatePosition()}
      >
        <div className={styles.screen}>
          <div ref={restMarker} className={styles.rest} />
        </div>
        <section
          className={styles.panel}
          data-fixed={page.isFixed}
          data-footer={footer !== undefined}
          aria-label={label}
          onFocus={uncoverFocused}
        >
          {header(isFullScreen)}
          {pages.length === 1 ? (
            page.content(isFullScreen)
          ) : (
            <Pages pages={pages} index={index} isFullScreen={isFullScreen} onTurn={turnTo} />
          )}
          {pages.length > 1 && page.hasPageIndicator && (
            <div className={styles.dots}>
              <HorizontalDotsIndicatorWidget count={pages.length} currentIndex={index} />
            </div>
          )}
          {footer && (
            <div ref={footerArea} className={styles.footer} data-foot>
              {footer(isFullScreen)}
            </div>
          )}
        </section>
      </div>
    </MoveBottomSheetContext>
  )
}

interface PagesProps {
  readonly pages: readonly FlexibleBottomSheetPage[]
  readonly index: number
  readonly isFullScreen: boolean
  readonly onTurn: (index: number) => void
}

/**
 * The pages of the bottom sheet, side by side. The user can swipe between the pages while the sheet has its initial
 * height, but not while it's pulled up.
 */
function Pages({ pages, index, isFullScreen, onTurn }: PagesProps) {
  const row = useRef<HTMLDivElement>(null)
  const currentIndex = useRef(index)
  useLayoutEffect(() => {
    currentIndex.current = index
  }, [index])
  // Runs on mount, and again when the page below the sheet becomes visible: hidden elements lose their scroll position.
  useLayoutEffect(() => {
    if (row.current) row.current.scrollLeft = currentIndex.current * row.current.clientWidth
  }, [])
  const detectPage = () => {
    if (!row.current) return
    const at = row.current.scrollLeft / row.current.clientWidth
    if (Math.abs(at - Math.round(at)) < 0.01) onTurn(Math.round(at))
  }
  return (
    <section
      ref={row}
      className={styles.pages}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: with the focus, the browser lets arrow keys scroll the pages
      tabIndex={0}
      aria-label={texts.pageOf(index + 1, pages.length)}
      onScroll={detectPage}
    >
      {pages.map((page, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pages are identified by their index
        <div key={at} className={styles.page} data-current={at === index} inert={at !== index}>
          {page.content(isFullScreen)}
        </div>
      ))}
    </section>
  )
}
