import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { type RefObject, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { AnalyticsUseCase } from '../../../diagnostics/analytics_use_case'
import type { CameraListRow } from '../../../domain/devices/cameras_and_selected_groups'
import { deviceAnalyticsProperties } from '../../../domain/devices/device_analytics_properties'
import { DeviceListScrollTarget } from '../../../domain/home/device_list_scroll_target'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../../models/camera/camera_group_model'
import { deviceTypeOf } from '../../../models/camera/device_kind'
import { PreferenceStore } from '../../../storage/preference_store'
import { getTextScale, watchTextScale } from '../../../theme/text_scale'
import { isDeepEqual } from '../../../utils/is_deep_equal'
import { listReorderingTexts } from '../../../widgets/sorting/list_reordering_texts'
import { ScreenReaderMessage } from '../../../widgets/sorting/screen_reader_message'
import { getListItemDropBounds, getListItemShiftPx } from '../../../widgets/sorting/sort_positions'
import { CameraCard } from '../card/camera_card'
import type { DeviceCardLayoutType } from '../card/card_details'
import { getDeviceActivationNotice } from '../card/device_status_notices'
import { CameraGroupHeader } from './camera_group_header'
import styles from './camera_list.module.css'
import type { CameraListScrollPosition } from './camera_list_scroll_position'
import { collapsedDeviceCardsPreference, expandedDeviceCardsPreference } from './expanded_cards'
import { getCameraListRowTitle, useCameraListReordering } from './use_camera_list_reordering'
import { useGradualRendering } from './use_gradual_rendering'

interface CameraListProps {
  readonly scroller: RefObject<HTMLElement | null>
  readonly rows: readonly CameraListRow[]
  /** The device whose card is expanded by default, until the user collapses the card. */
  readonly openId: string | undefined
  readonly layout: 'list' | 'item'
  /** False if some groups are hidden. Then the order of the groups can't be changed. */
  readonly hasAllGroups: boolean
  /** Height of the elements above the list that scroll with it, such as share offers. */
  readonly invitesPx: number
  /** The scroll position to restore. Updated when the list unmounts. */
  readonly place: CameraListScrollPosition
  readonly onOpen: (camera: AppCameraModel) => void
  readonly onToggle: (group: CameraGroupModel) => void
  readonly onImageExpired: () => void
}

const edgePx = 16
const gapPx = 8
const widestPx = 640
const tallestRowPx = 132
const groupPx = 48
/** Height of the group chips: the text, and the space around it. */
const chipPx = 20
const chipsGapPx = 32
/** With a larger text scale than this, texts on the cards need more lines, so the cards are higher. */
const largeTextScale = 1.15

/**
 * Virtualized list: only the cards near the screen are rendered. Each card has at least the height of its photo and
 * texts, so that nothing moves when they arrive. Whatever else it shows makes it higher.
 */
export function CameraList(props: CameraListProps) {
  const { scroller, openId, layout, place, onOpen, onToggle, onImageExpired } = props
  const { width, height, textScale } = useScreen()
  const topPx = props.invitesPx + (isGrouped(props.rows) ? chipsGapPx + chipPx * textScale : gapPx)
  const preferences = useDependency(PreferenceStore)
  const analytics = useDependency(AnalyticsUseCase)
  const openedByUser = useObservableValue(preferences.of(expandedDeviceCardsPreference))
  const isDefaultCardCollapsed = useObservableValue(
    preferences.of(collapsedDeviceCardsPreference),
    ids => openId === undefined || ids.includes(openId),
  )
  const opened = useMemo(
    () => (isDefaultCardCollapsed || !openId ? openedByUser : [...openedByUser, openId]),
    [openedByUser, isDefaultCardCollapsed, openId],
  )
  const list = useRef<HTMLDivElement>(null)
  const headerPx = Math.round(groupPx * textScale)
  const reordering = useCameraListReordering({ ...props, topPx, list, groupPx: headerPx })
  const { rows, draggedKey, extraSpacePx, sorting } = reordering

  const cardPx = Math.min(width, widestPx) - 2 * edgePx
  const getMinHeightPx = useCallback(
    (index: number) => {
      const row = rows[index]
      if (row?.kind !== 'camera') return headerPx
      const isLarge = textScale > largeTextScale
      const cardLayout = layoutFor(row.camera, layout)
      if (cardLayout !== 'item') {
        // The card of a device out of service is higher, since it contains a whole sentence.
        const textPx = !isLarge ? 100 : getDeviceActivationNotice(row.camera) ? 148 : 128
        return Math.round(Math.max(Math.min(cardPx / 3, tallestRowPx), textPx * textScale) + gapPx)
      }
      return Math.round(((cardPx - 24) * 9) / 16 + 112 * textScale + gapPx)
    },
    [rows, layout, cardPx, textScale, headerPx],
  )
  const keyOf = useCallback((index: number) => rows[index]?.key ?? index, [rows])
  const heightOf = (index: number) => getMinHeightPx(index) + (place.excessPx.get(keyOf(index)) ?? 0)
  const rememberHeight = (index: number, measuredPx: number) => {
    const heightPx = Math.round(measuredPx)
    place.excessPx.set(keyOf(index), heightPx - getMinHeightPx(index))
    return heightPx
  }
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: heightOf,
    measureElement: (element, entry, { indexFromElement }) => {
      const index = indexFromElement(element)
      const box = entry?.borderBoxSize[0]
      // The row was just added. The browser will measure it before painting it, so don't force it to do so now.
      if (!box) return heightOf(index)
      return rememberHeight(index, box.blockSize)
    },
    getItemKey: keyOf,
    scrollMargin: topPx,
    paddingStart: extraSpacePx.above,
    paddingEnd: extraSpacePx.below,
    // Keep rendering the dragged row, however far the list has scrolled.
    rangeExtractor: range => {
      const shown = defaultRangeExtractor(range)
      const held = rows.findIndex(({ key }) => key === draggedKey)
      return held < 0 || shown.includes(held) ? shown : [...shown, held].sort((a, b) => a - b)
    },
    overscan: 6,
    initialOffset: place.scrollOffset,
    initialRect: { width, height },
    useFlushSync: false,
  })
  const rendered = useRef({ layout, rows })
  // biome-ignore lint/correctness/useExhaustiveDependencies: has to run whenever the heights change
  useLayoutEffect(() => {
    const previous = rendered.current
    const first = virtualizer.getVirtualItemForOffset((virtualizer.scrollOffset ?? 0) + 2 * gapPx)?.index
    virtualizer.measure()
    rendered.current = { layout, rows }
    // If the user switches to another view, scroll to the camera that was at the top before.
    const isOtherView = layout !== previous.layout || isGrouped(rows) !== isGrouped(previous.rows)
    if (!isOtherView || !first) return
    const at = rows.findIndex(row => row.kind === 'camera' && row.camera.id === cameraAt(previous.rows, first)?.id)
    if (at >= 0) virtualizer.scrollToIndex(at, { align: 'start' })
  }, [virtualizer, getMinHeightPx])
  // If a card has been expanded or the phone has been turned, the cards below have to move in the same frame.
  // biome-ignore lint/correctness/useExhaustiveDependencies: has to run whenever the heights change
  useLayoutEffect(() => {
    for (const row of list.current?.querySelectorAll<HTMLElement>('[data-index]') ?? []) {
      const index = Number(row.dataset.index)
      virtualizer.resizeItem(index, rememberHeight(index, row.offsetHeight))
    }
  }, [virtualizer, opened, getMinHeightPx])
  const justOpened = useRef<string>(undefined)
  const expand = useCallback(
    (camera: AppCameraModel, wasExpanded: boolean) => {
      const { id } = camera
      justOpened.current = wasExpanded ? undefined : id
      const without = (ids: readonly string[]) => ids.filter(other => other !== id)
      preferences.change(expandedDeviceCardsPreference, ids => (wasExpanded ? without(ids) : [...without(ids), id]))
      preferences.change(collapsedDeviceCardsPreference, ids => (wasExpanded ? [...without(ids), id] : without(ids)))
      analytics.track(wasExpanded ? 'Device Card Close' : 'Device Card Open', deviceAnalyticsProperties(camera))
    },
    [preferences, analytics],
  )
  // Scroll if the details of a card that was just expanded are below the edge of the screen.
  useEffect(() => {
    const id = justOpened.current
    if (!id || !opened.includes(id)) return
    justOpened.current = undefined
    const at = rows.findIndex(row => row.kind === 'camera' && row.camera.id === id)
    if (at >= 0) virtualizer.scrollToIndex(at, { align: 'auto' })
  }, [virtualizer, opened, rows])
  const scrollTarget = useDependency(DeviceListScrollTarget)
  const scrollTargetId = useObservableValue(scrollTarget.deviceId)
  const [newId, setNewId] = useState<string>()
  // Runs after each render, not only when a value changes: after the first render, the virtualizer has no scroll
  // element yet, so the list can't scroll.
  useEffect(() => {
    if (scrollTargetId === undefined || !virtualizer.scrollElement) return
    const at = rows.findIndex(row => row.kind === 'camera' && row.camera.id === scrollTargetId)
    if (at < 0) return
    virtualizer.scrollToIndex(at, { align: 'start' })
    setNewId(scrollTargetId)
    preferences.change(expandedDeviceCardsPreference, ids =>
      ids.includes(scrollTargetId) ? ids : [...ids, scrollTargetId],
    )
    scrollTarget.scrollTo(undefined)
  })
  useEffect(
    () => () => {
      place.scrollOffset = virtualizer.scrollOffset ?? 0
    },
    [place, virtualizer],
  )

  const topOffset = virtualizer.scrollOffset ?? 0
  const items = useGradualRendering(
    virtualizer.getVirtualItems(),
    ({ key, start, end }) => key === draggedKey || (end > topOffset && start < topOffset + height),
  )
  reordering.rowPositions.current = index => {
    const { start = 0, size = 0 } = virtualizer.measurementsCache[index] ?? {}
    return { key: rows[index]?.key ?? '', start: start - topPx, size }
  }

  const dropBounds = sorting && getListItemDropBounds(sorting)
  return (
    <div
      ref={list}
      className={styles.list}
      style={{ height: virtualizer.getTotalSize() }}
      data-sorting={sorting !== undefined}
    >
      <ScreenReaderMessage text={reordering.announcement} />
      {dropBounds && (
        <div className={styles.landing} style={{ top: dropBounds.start, height: dropBounds.size - gapPx }} />
      )}
      {items.map(({ index, key, start }) => {
        const row = rows[index]
        const shift = sorting && row ? getListItemShiftPx(sorting, row.key) : 0
        const rowStyle = {
          '--min-height': `${getMinHeightPx(index) - gapPx}px`,
          top: start - topPx,
          ...(shift !== 0 && { translate: `0 ${shift}px` }),
        }
        const openMoveMenu = row && reordering.getMoveAction(row)
        const isNew = (row?.kind === 'camera' && row.camera.id === newId) || undefined
        return (
          row && (
            <div
              key={key}
              ref={virtualizer.measureElement}
              className={styles.row}
              style={rowStyle}
              data-index={index}
              data-sort-key={row.key}
              data-new={isNew}
            >
              {row.kind === 'camera' ? (
                <CameraCard
                  camera={row.camera}
                  layout={layoutFor(row.camera, layout)}
                  view={layout}
                  isExpanded={opened.includes(row.camera.id)}
                  onOpen={onOpen}
                  onExpand={expand}
                  onImageExpired={onImageExpired}
                />
              ) : (
                <CameraGroupHeader group={row.group} count={row.count} isOpen={row.isOpen} onToggle={onToggle} />
              )}
              {openMoveMenu && (
                <button type="button" className={styles.move} data-moves onClick={openMoveMenu}>
                  {listReorderingTexts.move(getCameraListRowTitle(row))}
                </button>
              )}
            </div>
          )
        )
      })}
    </div>
  )
}

const isGrouped = (rows: readonly CameraListRow[]): boolean => rows[0]?.kind === 'group'

/** The camera at an index. If there's a group header at this index, the first camera after it. */
function cameraAt(rows: readonly CameraListRow[], index: number): AppCameraModel | undefined {
  const row = rows.slice(index).find(each => each.kind === 'camera')
  return row?.camera
}

/** The layout of a device's card. Only cameras in operation have a large photo to show. */
function layoutFor({ model, activationState }: AppCameraModel, view: 'list' | 'item'): DeviceCardLayoutType {
  const type = deviceTypeOf(model)
  if (view === 'item' && type === 'weatherStation') return 'readings'
  return type === 'camera' && activationState === 'active' ? view : 'list'
}

/**
 * Reads the screen size and the text scale. Don't call this while rendering, since the browser would have to calculate
 * the layout.
 */
const readScreen = () => ({
  // Don't use `window.innerWidth`: it can be larger than the screen if a menu was open while the phone was rotated.
  width: document.documentElement.clientWidth,
  height: window.innerHeight,
  textScale: Math.max(1, getTextScale()),
})

/** The size of the screen and the user's text size. The heights of the list's rows depend on them. */
function useScreen() {
  const [screen, setScreen] = useState(readScreen)
  useEffect(() => {
    const update = () => {
      const next = readScreen()
      setScreen(current => (isDeepEqual(current, next) ? current : next))
    }
    addEventListener('resize', update)
    const stopWatching = watchTextScale(update)
    return () => {
      removeEventListener('resize', update)
      stopWatching()
    }
  }, [])
  return screen
}
