import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import type { GalleryBloc } from '../../domain/gallery/gallery_bloc'
import type { ImageLists } from '../../domain/gallery/gallery_list'
import type { Chosen } from '../../domain/gallery/gallery_selection'
import { useValue } from '../../kernel/state'
import { useClock } from '../../kernel/use_clock'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { useChoice } from '../../storage/choices'
import { isGroupedByDay } from '../../storage/view_choices'
import { textScale } from '../../theme/text_scale'
import { phoneToday } from '../../utils/periods'
import { sameValue } from '../../utils/same_value'
import { GalleryDay } from './gallery_day'
import styles from './gallery_grid.module.css'
import {
  dayNamePx,
  type GridLayout,
  gapPx,
  growTowards,
  itemAtHeight,
  layOutGrid,
  placesWithin,
  rowTopOfItem,
  type Stretch,
} from './grid_layout'
import type { GalleryViewMode } from './tile_sizes'

/** Where the grid's media come from. */
export type GridSource = Pick<
  GalleryBloc,
  'paging' | 'total' | 'topWanted' | 'loadMore' | 'renewAddresses' | 'place' | 'revealed'
>

interface GalleryGridProps {
  readonly gallery: GridSource
  readonly lists: ImageLists
  readonly mode: GalleryViewMode
  /** Gets the element that scrolls. */
  readonly scroller: RefObject<HTMLDivElement | null>
  /** While the user is choosing. */
  readonly chosen?: Chosen | undefined
  readonly onOpen: (item: GalleryItemModel) => void
  readonly onFavorite: ((item: GalleryItemModel) => void) | undefined
  /** Stands below the last item when the next page didn't come. */
  readonly pagingFailed: ReactNode
}

/** Pictures are there this far beyond the screen, days with empty frames further: a fast flick always meets something. */
const tilesAheadPx = 400
const daysAheadPx = 1600
/** So much of the grid is drawn at once; the rest follows with the next frames. */
const portionPx = 150
const loadAheadPx = 1800
/** A page takes so long to come: by then a fast finger is further down. */
const pageTravelsMs = 1500
const mostFramesAhead = 90

/** Days with their pictures, of which only those near the screen are in the page. */
export function GalleryGrid(props: GalleryGridProps) {
  const { gallery, lists, mode, scroller, chosen, onOpen, onFavorite, pagingFailed } = props
  const { widthPx, heightPx, nameWidthPx } = useContentSize(scroller)
  const [isByDay] = useChoice(isGroupedByDay)
  const today = useClock(phoneToday)
  const layout = useMemo(
    () => layOutGrid(lists, mode, widthPx, isByDay, nameWidthPx),
    [lists, mode, widthPx, isByDay, nameWidthPx],
  )
  const paging = useValue(gallery.paging)
  const total = useValue(gallery.total)
  const renew = useCallback((item: GalleryItemModel) => void gallery.renewAddresses(item), [gallery])
  const { topPx, drawn, aheadPx, follow } = useDrawnStretch(scroller, layout.rowPx, heightPx)
  usePlace(gallery, layout, scroller, heightPx > 0, follow)

  const bottomPx = topPx + heightPx
  const missingPx = bottomPx + aheadPx - layout.heightPx
  const isWanted = heightPx > 0 && missingPx > 0 && paging === 'idle' && lists.source === 'cloud'
  const wanted = Math.ceil(missingPx / layout.rowPx) * layout.columns
  const loadMore = useEffectEvent(() => void gallery.loadMore(wanted))
  useEffect(() => {
    if (isWanted) loadMore()
  }, [isWanted])

  const isMore = paging === 'loading' || (paging === 'idle' && lists.source === 'cloud')
  const missing = isMore ? Math.min(Math.max((total ?? 0) - lists.items.length, 0), mostFramesAhead) : 0
  const framesPx = Math.ceil(missing / layout.columns) * layout.rowPx
  const days = layout.days.filter(
    day => day.topPx < bottomPx + daysAheadPx && day.topPx + day.heightPx > topPx - daysAheadPx,
  )
  return (
    <div ref={scroller} className={styles.scroller} style={sizesOf(layout)} data-testid="gallery_scroller">
      <div className={styles.content} style={{ height: layout.heightPx + framesPx }}>
        {widthPx > 0 &&
          days.map(day => {
            const [from, to] = placesWithin(day, layout, drawn.fromPx, drawn.toPx)
            return (
              <GalleryDay
                key={`${day.date.year}-${day.date.month}-${day.date.day}`}
                {...day}
                today={today}
                from={from}
                to={to}
                rowPx={layout.rowPx}
                hasHeading={isByDay}
                mode={mode}
                lastSeen={lists.lastSeen}
                chosen={chosen}
                onOpen={onOpen}
                onFavorite={onFavorite}
                onExpired={renew}
              />
            )
          })}
        {framesPx > 0 && <div className={styles.frames} style={{ top: layout.heightPx, height: framesPx }} />}
      </div>
      {paging === 'failed' && pagingFailed}
    </div>
  )
}

function sizesOf({ columns, tileWidthPx, tilePx }: GridLayout): CSSProperties {
  const sizes = {
    '--columns': columns,
    '--tile-width': `${tileWidthPx}px`,
    '--tile': `${tilePx}px`,
    '--gap': `${gapPx}px`,
  }
  return sizes as CSSProperties
}

/** Nobody wants to watch a year pass by: only the last bit is shown. */
function scrollToTop(list: HTMLElement): void {
  const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches
  list.scrollTop = Math.min(list.scrollTop, list.clientHeight)
  list.scrollTo({ top: 0, behavior: isCalm ? 'instant' : 'smooth' })
}

interface View {
  /** Where the list stands, in whole rows. */
  readonly topPx: number
  /** What has its pictures. */
  readonly drawn: Stretch
  /** So far below the screen the list has to be known: the further the faster the finger goes. */
  readonly aheadPx: number
  readonly rowPx: number
}

const nothingDrawn: Stretch = { fromPx: 0, toPx: 0 }

/** Follows the scrolling list. */
function useDrawnStretch(scroller: RefObject<HTMLElement | null>, rowPx: number, heightPx: number) {
  const [view, setView] = useState<View>({ topPx: 0, drawn: nothingDrawn, aheadPx: loadAheadPx, rowPx })
  const latest = useRef(view)
  const frame = useRef(0)
  const last = useRef({ topPx: 0, at: 0 })
  const follow = useCallback(() => {
    cancelAnimationFrame(frame.current)
    const list = scroller.current
    if (!list || heightPx === 0) return
    const topPx = Math.floor(list.scrollTop / rowPx) * rowPx
    const seen = { fromPx: topPx, toPx: topPx + heightPx + rowPx }
    const wanted = { fromPx: Math.max(0, seen.fromPx - tilesAheadPx), toPx: seen.toPx + tilesAheadPx }
    const former = latest.current
    const drawn = growTowards(former.rowPx === rowPx ? former.drawn : nothingDrawn, seen, wanted, portionPx)
    const isGrown = drawn.fromPx !== former.drawn.fromPx || drawn.toPx !== former.drawn.toPx
    if (!isGrown && topPx === former.topPx && rowPx === former.rowPx) return
    const at = performance.now()
    const speed = Math.max(0, topPx - last.current.topPx) / Math.max(16, at - last.current.at)
    last.current = { topPx, at }
    latest.current = { topPx, drawn, aheadPx: Math.max(loadAheadPx, speed * pageTravelsMs), rowPx }
    setView(latest.current)
    frame.current = requestAnimationFrame(follow)
  }, [scroller, rowPx, heightPx])
  useLayoutEffect(() => {
    const list = scroller.current
    follow()
    list?.addEventListener('scroll', follow, { passive: true })
    return () => {
      cancelAnimationFrame(frame.current)
      list?.removeEventListener('scroll', follow)
    }
  }, [scroller, follow])
  // Sizes of another layout say nothing about this one.
  return { ...view, drawn: view.rowPx === rowPx ? view.drawn : nothingDrawn, follow }
}

function keepPlace(gallery: GridSource, layout: GridLayout, scrollTopPx: number): void {
  // At the very top the newest media are wanted, whichever they are.
  const first = scrollTopPx > layout.headerPx ? itemAtHeight(layout, scrollTopPx + layout.headerPx) : undefined
  gallery.place = first && { guid: first.item.imageGuid, rowTopPx: first.rowTopPx, scrollTopPx }
}

/** With these the user scrolls by themselves. */
const takingOver = ['pointerdown', 'wheel', 'keydown'] as const

/**
 * Brings the grid back to where it stood when the page is shown again, to the item that was looked at last, and keeps it
 * in place when something changes above.
 */
function usePlace(
  gallery: GridSource,
  layout: GridLayout,
  scroller: RefObject<HTMLElement | null>,
  isMeasured: boolean,
  follow: () => void,
): void {
  /** Of the layout that was shown last; none since the page has come into sight. */
  const shownRowPx = useRef<number>(undefined)
  /** On the way to the newest media. A place kept there would hold the list when they come in. */
  const isGoingUp = useRef(false)
  useEffect(() => {
    const asked = gallery.topWanted.subscribe(() => {
      if (!scroller.current?.scrollTop) return
      isGoingUp.current = true
      gallery.place = undefined
      scrollToTop(scroller.current)
    })
    return () => asked.unsubscribe()
  }, [gallery, scroller])
  useLayoutEffect(() => {
    const list = scroller.current
    if (!list || !isMeasured) return
    const scrollTo = (px: number) => {
      list.scrollTop = px
      follow()
    }
    const { place } = gallery
    const isMoved = place && itemAtHeight(layout, place.rowTopPx)?.item.imageGuid !== place.guid
    if (place && (isMoved || shownRowPx.current !== layout.rowPx)) {
      const rowTopPx = rowTopOfItem(layout, place.guid) ?? place.rowTopPx
      const isOtherSize = shownRowPx.current !== undefined && shownRowPx.current !== layout.rowPx
      scrollTo(rowTopPx + (isOtherSize ? -layout.headerPx : place.scrollTopPx - place.rowTopPx))
    }
    shownRowPx.current = layout.rowPx

    const revealedPx = gallery.revealed === undefined ? undefined : rowTopOfItem(layout, gallery.revealed)
    // A page that has just woken up may still have the former list, without the item.
    if (revealedPx !== undefined) {
      gallery.revealed = undefined
      const { scrollTop, clientHeight } = list
      const isInSight =
        revealedPx >= scrollTop + layout.headerPx && revealedPx + layout.rowPx <= scrollTop + clientHeight
      if (!isInSight) scrollTo(revealedPx - (clientHeight - layout.rowPx) / 2)
    }

    const scrolled = () => {
      if (list.scrollTop === 0) isGoingUp.current = false
      if (!isGoingUp.current) keepPlace(gallery, layout, list.scrollTop)
    }
    const takeOver = () => {
      isGoingUp.current = false
    }
    scrolled()
    list.addEventListener('scroll', scrolled, { passive: true })
    for (const type of takingOver) list.addEventListener(type, takeOver, { passive: true })
    return () => {
      list.removeEventListener('scroll', scrolled)
      for (const type of takingOver) list.removeEventListener(type, takeOver)
    }
  }, [gallery, layout, scroller, isMeasured, follow])
  useLayoutEffect(
    () => () => {
      shownRowPx.current = undefined
    },
    [],
  )
}

/** What is inside the scrolling element's padding. Nothing until it has been measured, which is before it is painted. */
function useContentSize(scroller: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState({ widthPx: 0, heightPx: 0, nameWidthPx: dayNamePx })
  useLayoutEffect(() => {
    const list = scroller.current
    if (!list) return
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(list)
      const widthPx = list.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
      const heightPx = list.clientHeight
      if (widthPx <= 0) return
      const size = { widthPx, heightPx, nameWidthPx: dayNamePx * textScale() }
      setSize(former => (sameValue(former, size) ? former : size))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(list)
    return () => observer.disconnect()
  }, [scroller])
  return size
}
