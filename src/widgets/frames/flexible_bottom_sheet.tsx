import {
  type ReactNode,
  type Ref,
  startTransition,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { HorizontalDotsIndicatorWidget } from '../drawn/horizontal_dots_indicator_widget'
import { useDialogName } from './dialog_name'
import styles from './flexible_bottom_sheet.module.css'
import { frameTexts as texts } from './frame_texts'
import { SheetMoveContext, type SheetPlace } from './sheet_header'

interface FlexibleBottomSheetPage {
  readonly content: (isFullScreen: boolean) => ReactNode
  /** Where the sheet rests, as a share of the height there is. */
  readonly initialSize?: number
  /** Where it rests, in px at 100 % text. Goes before `initialSize`. */
  readonly height?: number
  /** It can't be pulled up further than its content reaches. */
  readonly isFixed?: boolean
  /** Dots under it tell that there are others. */
  readonly hasPageIndicator?: boolean
}

interface FlexibleBottomSheetProps {
  /** What it is about, for screen readers. */
  readonly label: string
  readonly pages: readonly FlexibleBottomSheetPage[]
  readonly initialPageIndex?: number
  /** Usually a `SheetHeader`. */
  readonly header: (isFullScreen: boolean) => ReactNode
  /** Stays at the foot of the screen. */
  readonly footer?: (isFullScreen: boolean) => ReactNode
  readonly onPageChanged?: (index: number) => void
  readonly onClosed?: () => void
  readonly ref?: Ref<{ readonly moveTo: (place: SheetPlace) => void }>
}

const fullPercent = 99
const closesBelow = 0.15

/**
 * A panel that is pulled up from its resting size to the whole screen and down until it is gone; at rest its pages are
 * swiped. It is one long scroller whose first screen is see-through: the browser itself makes it follow the finger, lets
 * it settle and goes on to scroll the content. Open it with `feedback.sheet(…, { frame: 'own' })`, or place it over a
 * page's content, which can be used beside it.
 */
export function FlexibleBottomSheet(props: FlexibleBottomSheetProps) {
  const { label, pages, initialPageIndex = 0, header, footer, onPageChanged, onClosed, ref } = props
  const scroller = useRef<HTMLDivElement>(null)
  const rest = useRef<HTMLDivElement>(null)
  const isClosed = useRef(false)
  const [index, setIndex] = useState(initialPageIndex)
  const [isFullScreen, setIsFullScreen] = useState(false)
  const page = pages[index]
  useDialogName(label)

  const moveTo = (place: SheetPlace) => {
    const list = scroller.current
    const top = { closed: 0, resting: rest.current?.offsetTop ?? 0, full: list?.clientHeight ?? 0 }[place]
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
    list?.scrollTo({ top, behavior: isCalm ? 'instant' : 'smooth' })
  }
  useImperativeHandle(ref, () => ({ moveTo }))

  const follow = () => {
    const list = scroller.current
    if (!list || !rest.current) return
    const size = list.scrollTop / list.clientHeight
    const restingSize = rest.current.offsetTop / list.clientHeight
    const percent = Math.round(size * 100)
    list.toggleAttribute('data-resting', percent === Math.round(restingSize * 100))
    const isFull = percent >= fullPercent
    // The finger doesn't wait for what the content makes of it.
    if (isFull !== list.hasAttribute('data-full')) startTransition(() => setIsFullScreen(isFull))
    list.toggleAttribute('data-full', isFull)
    const wasClosed = isClosed.current
    isClosed.current = size < Math.min(closesBelow, restingSize / 2)
    if (isClosed.current && !wasClosed) onClosed?.()
  }
  // Before anything is seen of it. The panel then rises to this place.
  useLayoutEffect(() => {
    if (scroller.current && rest.current) scroller.current.scrollTop = rest.current.offsetTop
  }, [])

  const turnTo = (next: number) => {
    if (next === index || !pages[next]) return
    setIndex(next)
    onPageChanged?.(next)
  }
  if (!page) return null
  const { initialSize = 0.65, height } = page
  return (
    <SheetMoveContext value={page.isFixed ? undefined : moveTo}>
      <div
        ref={scroller}
        className={styles.scroller}
        style={{ '--wanted': height === undefined ? `${initialSize * 100}cqh` : `${height / 16}rem` }}
        onScroll={event => event.target === event.currentTarget && follow()}
      >
        <div className={styles.screen}>
          <div ref={rest} className={styles.rest} />
        </div>
        <section
          className={styles.panel}
          data-fixed={page.isFixed}
          data-footer={footer !== undefined}
          aria-label={label}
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
            <div className={styles.footer} data-foot>
              {footer(isFullScreen)}
            </div>
          )}
        </section>
      </div>
    </SheetMoveContext>
  )
}

interface PagesProps {
  readonly pages: readonly FlexibleBottomSheetPage[]
  readonly index: number
  readonly isFullScreen: boolean
  readonly onTurn: (index: number) => void
}

/** All pages stay as they are while the sheet moves; only the resting sheet lets them be swiped. */
function Pages({ pages, index, isFullScreen, onTurn }: PagesProps) {
  const row = useRef<HTMLDivElement>(null)
  const present = useRef(index)
  useLayoutEffect(() => {
    present.current = index
  }, [index])
  // At first, and when the page that the sheet lies on comes back into sight.
  useLayoutEffect(() => {
    if (row.current) row.current.scrollLeft = present.current * row.current.clientWidth
  }, [])
  const follow = () => {
    if (!row.current) return
    const at = row.current.scrollLeft / row.current.clientWidth
    if (Math.abs(at - Math.round(at)) < 0.01) onTurn(Math.round(at))
  }
  return (
    <section
      ref={row}
      className={styles.pages}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: arrow keys turn the pages, as the browser does by itself
      tabIndex={0}
      aria-label={texts.pageOf(index + 1, pages.length)}
      onScroll={follow}
    >
      {pages.map((page, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a page is known by its place
        <div key={at} className={styles.page} data-current={at === index} inert={at !== index}>
          {page.content(isFullScreen)}
        </div>
      ))}
    </section>
  )
}
