import {
  type CSSProperties,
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
import type { ImageLists } from '../../domain/gallery/gallery_media_store'
import type { GallerySelectionState } from '../../domain/gallery/gallery_selection'
import { useObservableValue } from '../../kernel/state'
import { useTimeDependentValue } from '../../kernel/use_time_dependent_value'
import type { GalleryItemModel } from '../../models/gallery/gallery_item_model'
import { galleryGroupedByDayPreference } from '../../storage/display_preferences'
import { useStoredPreference } from '../../storage/preference_store'
import { getTextScale, watchTextScale } from '../../theme/text_scale'
import { getCurrentPhoneDate } from '../../utils/calendar_periods'
import { isDeepEqual } from '../../utils/is_deep_equal'
import { GalleryDaySection } from './gallery_day'
import styles from './gallery_grid.module.css'
import {
  findGalleryItemAtScrollPosition,
  type GalleryGridLayout,
  getGalleryItemTopPx,
  getNextGridRangeToRender,
  getTileIndexRangeToRender,
  layOutGrid,
  tileGapPx,
  unscaledDayHeadingWidthPx,
  type VerticalRange,
} from './grid_layout'
import { LoadMoreErrorMessage } from './load_more_error_message'
import type { GalleryViewMode } from './tile_sizes'

/** The list that the grid shows: a gallery or the trash. */
export type GalleryGridDataSource = Pick<
  GalleryBloc,
  | 'paging'
  | 'nextPage'
  | 'total'
  | 'scrollToTopRequests'
  | 'loadMore'
  | 'renewAddresses'
  | 'scrollPosition'
  | 'revealedGuid'
>

interface GalleryGridProps {
  readonly gallery: GalleryGridDataSource
  readonly lists: ImageLists
  readonly mode: GalleryViewMode
  /** The grid sets this ref to its scrolling element. */
  readonly scroller: RefObject<HTMLDivElement | null>
  /** The selection. Undefined outside of selection mode. */
  readonly chosen?: GallerySelectionState | undefined
  readonly onOpen: (item: GalleryItemModel) => void
  readonly onFavorite: ((item: GalleryItemModel) => void) | undefined
}

/**
 * Tiles are rendered up to this distance above and below the screen. Days that are further away, up to `daysAheadPx`,
 * only show placeholder frames. This way, the page isn't empty while the user scrolls fast.
 */
const tilesAheadPx = 400
const daysAheadPx = 1600
/**
 * The maximum height to render in one frame. The rest follows in the next frames, so that scrolling isn't interrupted.
 */
const renderStepPx = 150
const loadAheadPx = 1800
/** Expected time to load a page of items. With the scroll speed, it determines how far ahead to load items. */
const pageLoadMs = 1500
const maxFramesAhead = 90

/** The grid of a gallery, grouped by day. Only tiles near the screen are in the DOM. */
export function GalleryGrid(props: GalleryGridProps) {
  const { gallery, lists, mode, scroller, chosen, onOpen, onFavorite } = props
  const { widthPx, heightPx, nameWidthPx } = useContentSize(scroller)
  const [isByDay] = useStoredPreference(galleryGroupedByDayPreference)
  const today = useTimeDependentValue(getCurrentPhoneDate)
  const layout = useMemo(
    () => layOutGrid(lists, mode, widthPx, isByDay, nameWidthPx),
    [lists, mode, widthPx, isByDay, nameWidthPx],
  )
  const paging = useObservableValue(gallery.paging)
  const total = useObservableValue(gallery.total)
  const renew = useCallback((item: GalleryItemModel) => void gallery.renewAddresses(item), [gallery])
  const { topPx, drawn, aheadPx, follow } = useRenderedPart(scroller, layout.rowPx, heightPx)
  useScrollPosition(gallery, layout, scroller, heightPx > 0, follow)

  const bottomPx = topPx + heightPx
  const missingPx = bottomPx + aheadPx - layout.heightPx
  const shouldLoadMore = heightPx > 0 && missingPx > 0 && paging === 'idle' && lists.source === 'cloud'
  const itemCountToLoad = Math.ceil(missingPx / layout.rowPx) * layout.columns
  const loadMore = useEffectEvent(() => void gallery.loadMore(itemCountToLoad))
  useEffect(() => {
    if (shouldLoadMore) loadMore()
  }, [shouldLoadMore])

  const hasMore = paging === 'loading' || (paging === 'idle' && lists.source === 'cloud')
  const missing = hasMore ? Math.min(Math.max((total ?? 0) - lists.items.length, 0), maxFramesAhead) : 0
  const framesPx = Math.ceil(missing / layout.columns) * layout.rowPx
  const days = layout.days.filter(
    day => day.topPx < bottomPx + daysAheadPx && day.topPx + day.heightPx > topPx - daysAheadPx,
  )
  return (
    <div ref={scroller} className={styles.scroller} style={sizesOf(layout)} data-testid="gallery_scroller">
      <div className={styles.content} style={{ height: layout.heightPx + framesPx }}>
        {widthPx > 0 &&
          days.map(day => {
            const [from, to] = getTileIndexRangeToRender(day, layout, drawn.fromPx, drawn.toPx)
            return (
              <GalleryDaySection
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
      {paging === 'failed' && <LoadMoreErrorMessage nextPage={gallery.nextPage} />}
    </div>
  )
}

function sizesOf({ columns, tileWidthPx, tilePx }: GalleryGridLayout): CSSProperties {
  const sizes = {
    '--columns': columns,
    '--tile-width': `${tileWidthPx}px`,
    '--tile': `${tilePx}px`,
    '--gap': `${tileGapPx}px`,
  }
  return sizes as CSSProperties
}

/** Jumps close to the top first, so that the smooth scrolling stays short. */
function scrollToTop(list: HTMLElement): void {
  const reducesMotion = matchMedia('(prefers-reduced-motion: reduce)').matches
  list.scrollTop = Math.min(list.scrollTop, list.clientHeight)
  list.scrollTo({ top: 0, behavior: reducesMotion ? 'instant' : 'smooth' })
}

interface View {
  /** The scroll position, rounded down to whole rows. */
  readonly topPx: number
  /** The part of the grid whose tiles are rendered. */
  readonly drawn: VerticalRange
  /** Items are loaded up to this distance below the visible part. Grows with the scrolling speed. */
  readonly aheadPx: number
  readonly rowPx: number
}

const nothingDrawn: VerticalRange = { fromPx: 0, toPx: 0 }

/** Tracks the scroll position and renders the visible part of the grid step by step. */
function useRenderedPart(scroller: RefObject<HTMLElement | null>, rowPx: number, heightPx: number) {
  const [view, setView] = useState<View>({ topPx: 0, drawn: nothingDrawn, aheadPx: loadAheadPx, rowPx })
  const latest = useRef(view)
  const frame = useRef(0)
  const last = useRef({ topPx: 0, at: 0 })
  const follow = useCallback(() => {
    cancelAnimationFrame(frame.current)
    const list = scroller.current
    if (!list || heightPx === 0) return
    const topPx = Math.floor(list.scrollTop / rowPx) * rowPx
    const visible = { fromPx: topPx, toPx: topPx + heightPx + rowPx }
    const wanted = { fromPx: Math.max(0, visible.fromPx - tilesAheadPx), toPx: visible.toPx + tilesAheadPx }
    const current = latest.current
    const drawn = getNextGridRangeToRender(
      current.rowPx === rowPx ? current.drawn : nothingDrawn,
      visible,
      wanted,
      renderStepPx,
    )
    const isGrown = drawn.fromPx !== current.drawn.fromPx || drawn.toPx !== current.drawn.toPx
    if (!isGrown && topPx === current.topPx && rowPx === current.rowPx) return
    const at = performance.now()
    const speed = Math.max(0, topPx - last.current.topPx) / Math.max(16, at - last.current.at)
    last.current = { topPx, at }
    latest.current = { topPx, drawn, aheadPx: Math.max(loadAheadPx, speed * pageLoadMs), rowPx }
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
  // When the row height changes, start rendering anew: positions in the previous layout no longer apply.
  return { ...view, drawn: view.rowPx === rowPx ? view.drawn : nothingDrawn, follow }
}

function saveScrollPosition(gallery: GalleryGridDataSource, layout: GalleryGridLayout, scrollTopPx: number): void {
  // At the very top, don't save a position. So the grid stays at the top when new media arrive.
  const first =
    scrollTopPx > layout.headerPx ? findGalleryItemAtScrollPosition(layout, scrollTopPx + layout.headerPx) : undefined
  gallery.scrollPosition = first && { guid: first.item.imageGuid, rowTopPx: first.rowTopPx, scrollTopPx }
}

/** Events that mean that the user is scrolling. They interrupt the automatic scrolling to the top. */
const userScrollEvents = ['pointerdown', 'wheel', 'keydown'] as const

/**
 * Keeps the scroll position when the page is shown again, and when items above are added or removed. Also scrolls to
 * the item that was opened last.
 */
function useScrollPosition(
  gallery: GalleryGridDataSource,
  layout: GalleryGridLayout,
  scroller: RefObject<HTMLElement | null>,
  isMeasured: boolean,
  follow: () => void,
): void {
  /** The row height of the last layout. Undefined until the page is visible. */
  const shownRowPx = useRef<number>(undefined)
  /**
   * Whether the grid is automatically scrolling to the newest media. Meanwhile, no scroll position is saved. Otherwise,
   * the grid would stay at that position when new media arrive.
   */
  const isScrollingToTop = useRef(false)
  useEffect(() => {
    const subscription = gallery.scrollToTopRequests.subscribe(() => {
      if (!scroller.current?.scrollTop) return
      isScrollingToTop.current = true
      gallery.scrollPosition = undefined
      scrollToTop(scroller.current)
    })
    return () => subscription.unsubscribe()
  }, [gallery, scroller])
  useLayoutEffect(() => {
    const list = scroller.current
    if (!list || !isMeasured) return
    const scrollTo = (px: number) => {
      list.scrollTop = px
      follow()
    }
    const { scrollPosition } = gallery
    const isMoved =
      scrollPosition &&
      findGalleryItemAtScrollPosition(layout, scrollPosition.rowTopPx)?.item.imageGuid !== scrollPosition.guid
    if (scrollPosition && (isMoved || shownRowPx.current !== layout.rowPx)) {
      const rowTopPx = getGalleryItemTopPx(layout, scrollPosition.guid) ?? scrollPosition.rowTopPx
      const isOtherSize = shownRowPx.current !== undefined && shownRowPx.current !== layout.rowPx
      scrollTo(rowTopPx + (isOtherSize ? -layout.headerPx : scrollPosition.scrollTopPx - scrollPosition.rowTopPx))
    }
    shownRowPx.current = layout.rowPx

    const revealedPx =
      gallery.revealedGuid === undefined ? undefined : getGalleryItemTopPx(layout, gallery.revealedGuid)
    // Keep `revealedGuid` until the list contains the item: a page that has just become visible may still show an older
    // list.
    if (revealedPx !== undefined) {
      gallery.revealedGuid = undefined
      const { scrollTop, clientHeight } = list
      const isInSight =
        revealedPx >= scrollTop + layout.headerPx && revealedPx + layout.rowPx <= scrollTop + clientHeight
      if (!isInSight) scrollTo(revealedPx - (clientHeight - layout.rowPx) / 2)
    }

    const scrolled = () => {
      if (list.scrollTop === 0) isScrollingToTop.current = false
      if (!isScrollingToTop.current) saveScrollPosition(gallery, layout, list.scrollTop)
    }
    const onUserScroll = () => {
      isScrollingToTop.current = false
    }
    scrolled()
    list.addEventListener('scroll', scrolled, { passive: true })
    for (const type of userScrollEvents) list.addEventListener(type, onUserScroll, { passive: true })
    return () => {
      list.removeEventListener('scroll', scrolled)
      for (const type of userScrollEvents) list.removeEventListener(type, onUserScroll)
    }
  }, [gallery, layout, scroller, isMeasured, follow])
  useLayoutEffect(
    () => () => {
      shownRowPx.current = undefined
    },
    [],
  )
}

/**
 * The size of the scrolling element without its padding. Zero until it is measured, which happens before the first
 * paint.
 */
function useContentSize(scroller: RefObject<HTMLElement | null>) {
  const [size, setSize] = useState({ widthPx: 0, heightPx: 0, nameWidthPx: unscaledDayHeadingWidthPx })
  useLayoutEffect(() => {
    const list = scroller.current
    if (!list) return
    const measure = () => {
      const { paddingLeft, paddingRight } = getComputedStyle(list)
      const widthPx = list.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
      const heightPx = list.clientHeight
      if (widthPx <= 0) return
      const size = { widthPx, heightPx, nameWidthPx: unscaledDayHeadingWidthPx * getTextScale() }
      setSize(current => (isDeepEqual(current, size) ? current : size))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(list)
    const stopWatching = watchTextScale(measure)
    return () => {
      observer.disconnect()
      stopWatching()
    }
  }, [scroller])
  return size
}
