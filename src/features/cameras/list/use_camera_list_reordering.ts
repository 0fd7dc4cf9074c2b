import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { CameraListRow } from '../../../domain/devices/cameras_and_selected_groups'
import { DeviceSortOrderBloc } from '../../../domain/devices/device_sort_order_bloc'
import { Feedback } from '../../../kernel/feedback'
import { useDependency } from '../../../kernel/page_context'
import { listReorderingTexts as texts } from '../../../widgets/sorting/list_reordering_texts'
import { MoveListItemSheet } from '../../../widgets/sorting/move_list_item_sheet'
import type { ListItemBounds, ListItemDragState } from '../../../widgets/sorting/sort_positions'
import { useDragToReorder } from '../../../widgets/sorting/use_drag_to_reorder'
import { findSortableSectionContainingRow } from './sortable_section'

interface CameraSortingOptions {
  readonly list: RefObject<HTMLElement | null>
  readonly scroller: RefObject<HTMLElement | null>
  readonly rows: readonly CameraListRow[]
  readonly layout: 'list' | 'item'
  /** Whether all groups are shown. Only then can the user sort them. */
  readonly hasAllGroups: boolean
  /** Height of the elements above the list that scroll with it. */
  readonly topPx: number
  readonly groupPx: number
}

interface DraggedRow {
  readonly key: string
  readonly rows: readonly CameraListRow[]
  /**
   * Additional space above and below the collapsed groups. It keeps the dragged group under the finger when the list
   * gets shorter.
   */
  readonly extraSpacePx: { readonly above: number; readonly below: number }
}

interface CameraSorting extends Pick<DraggedRow, 'rows' | 'extraSpacePx'> {
  readonly draggedKey: string | undefined
  readonly sorting: ListItemDragState | undefined
  /** Set by the list: returns the position of a row from the top of the list. */
  readonly rowPositions: RefObject<(index: number) => ListItemBounds>
  /** Opens a menu with the possible positions, for users who can't drag. Undefined if the row can't be moved. */
  readonly getMoveAction: (row: CameraListRow) => (() => void) | undefined
  /** The result of a move, for screen readers. */
  readonly announcement: string
}

const noExtraSpace = { above: 0, below: 0 }
const noPosition = (_index: number): ListItemBounds => ({ key: '', start: 0, size: 0 })

/**
 * Sorts devices and groups by dragging after a long press. During a drag the rows stay the same, even if a response
 * changes the list. While a group is dragged, all groups are collapsed, so that they are within reach.
 */
export function useCameraListReordering(options: CameraSortingOptions): CameraSorting {
  const { list, scroller, rows, layout, hasAllGroups, topPx, groupPx } = options
  const order = useDependency(DeviceSortOrderBloc)
  const feedback = useDependency(Feedback)
  const rowPositions = useRef(noPosition)
  const [dragged, setDragged] = useState<DraggedRow>()
  const [announcement, setAnnouncement] = useState('')
  const movedByMenu = useRef<string>(undefined)
  /** The row that was just dropped. `y` is the position of a dropped group on the screen. */
  const dropped = useRef<{ readonly key: string; readonly y?: number }>(undefined)

  const canMove = (key: string) => {
    const section = findSortableSectionContainingRow(rows, key)
    return section && (hasAllGroups || section.rows[0]?.kind === 'camera') ? section : undefined
  }
  const move = (key: string, before: string | undefined) => {
    const section = canMove(key)
    const keys = section?.rows.map(row => row.key) ?? []
    const from = keys.indexOf(key)
    if (!section || from < 0) return
    const to = before !== undefined && keys.includes(before) ? keys.indexOf(before) : keys.length
    if (section.group) void order.reorderItemsInGroup(from, to, section.group, groupedViews[layout])
    else if (section.rows[0]?.kind === 'group') void order.reorderGroups(from, to, groupedViews[layout])
    else void order.setOrderCameras(from, to, flatViews[layout])
  }

  const startGroupDrag = (key: string, headers: readonly CameraListRow[]) => {
    const { scrollTop = 0, clientHeight = 0 } = scroller.current ?? {}
    const at = headers.findIndex(row => row.key === key)
    const y = rowPositions.current(rows.findIndex(row => row.key === key)).start + topPx - scrollTop
    const collapsedY = topPx + at * groupPx
    const above = Math.max(0, y - collapsedY)
    flushSync(() => setDragged({ key, rows: headers, extraSpacePx: { above, below: clientHeight } }))
    if (scroller.current) scroller.current.scrollTop = collapsedY + above - y
    return headers.map((row, index) => ({ key: row.key, start: above + index * groupPx, size: groupPx }))
  }

  const sorting = useDragToReorder({
    list,
    scroller,
    startedBy: 'press',
    getMovableEntries: key => {
      const section = canMove(key)
      if (!section || section.rows.length < 2) return undefined
      if (section.rows[0]?.kind === 'group') return startGroupDrag(key, section.rows)
      setDragged({ key, rows, extraSpacePx: noExtraSpace })
      return section.rows.map((_, index) => rowPositions.current(section.firstIndex + index))
    },
    onMoved: ({ key, before }) => move(key, before),
    onEnd: moved => {
      const held = list.current?.querySelector('[data-held]')
      const top = scroller.current?.getBoundingClientRect().top ?? 0
      if (held && dragged && dragged.rows !== rows && dragged.extraSpacePx !== noExtraSpace)
        dropped.current = { key: dragged.key, y: held.getBoundingClientRect().top - top }
      else if (moved) dropped.current = { key: moved.key }
      setDragged(undefined)
    },
  })

  // Scroll so that a moved group stays where it was dropped, although all groups expand again. A device that was
  // dropped at the edge of the list may have landed behind it: scroll it into view.
  useLayoutEffect(() => {
    if (dragged || !dropped.current || !scroller.current) return
    const { key, y } = dropped.current
    dropped.current = undefined
    const { start, size } = rowPositions.current(rows.findIndex(row => row.key === key))
    const { scrollTop, clientHeight } = scroller.current
    const rowTop = start + topPx
    scroller.current.scrollTop =
      y === undefined ? Math.max(Math.min(scrollTop, rowTop), rowTop + size - clientHeight) : rowTop - y
  })

  // When the user has moved a row with its menu, scroll the row into view and focus it again.
  useEffect(() => {
    const key = movedByMenu.current
    const place = key === undefined ? undefined : rowPositions.current(rows.findIndex(row => row.key === key))
    if (!key || !place || !scroller.current) return
    const row = list.current?.querySelector<HTMLElement>(`[data-sort-key="${CSS.escape(key)}"]`)
    if (row) {
      movedByMenu.current = undefined
      row.scrollIntoView({ block: 'nearest' })
      row.querySelector<HTMLElement>('[data-moves]')?.focus()
    } else scroller.current.scrollTop = place.start + topPx - scroller.current.clientHeight / 2
  })

  const getMoveAction = (row: CameraListRow) => {
    const section = canMove(row.key)
    if (!section || section.rows.length < 2) return undefined
    return async () => {
      const at = section.rows.indexOf(row)
      const place = await feedback.sheet(MoveListItemSheet, {
        name: getCameraListRowTitle(row),
        at,
        count: section.rows.length,
      })
      if (place === undefined) return
      move(row.key, section.rows[place > at ? place + 1 : place]?.key)
      movedByMenu.current = row.key
      setAnnouncement(texts.place(getCameraListRowTitle(row), place + 1, section.rows.length))
    }
  }
  return {
    rows: dragged?.rows ?? rows,
    extraSpacePx: dragged?.extraSpacePx ?? noExtraSpace,
    draggedKey: dragged?.key,
    sorting,
    rowPositions,
    getMoveAction,
    announcement,
  }
}

/** Names of the views in analytics events. */
const flatViews = { list: 'List View', item: 'Item View' }
const groupedViews = { list: 'List View by groups', item: 'Item view by groups' }

export const getCameraListRowTitle = (row: CameraListRow): string =>
  row.kind === 'camera' ? row.camera.name : row.group.name
