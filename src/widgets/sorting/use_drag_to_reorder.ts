import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { DragToReorderGesture, type DragToReorderGestureOptions, type ListItemMove } from './drag_to_reorder_gesture'
import type { ListItemDragState } from './sort_positions'

interface SortingOptions extends Pick<DragToReorderGestureOptions, 'startedBy' | 'getMovableEntries'> {
  readonly list: RefObject<HTMLElement | null>
  readonly scroller: RefObject<HTMLElement | null>
  readonly onMoved: (moved: ListItemMove) => void
  /** Called after each drag, even if nothing was moved. */
  readonly onEnd?: (moved: ListItemMove | undefined) => void
}

/**
 * Lets the user sort a list by dragging. During a drag, returns its state, so that the list can make room.
 */
export function useDragToReorder({
  list,
  scroller,
  startedBy,
  getMovableEntries,
  onMoved,
  onEnd,
}: SortingOptions): ListItemDragState | undefined {
  const [sorting, setSorting] = useState<ListItemDragState>()
  const getEntries = useEffectEvent(getMovableEntries)
  const reportEnd = useEffectEvent((moved: ListItemMove | undefined) => {
    if (moved) onMoved(moved)
    onEnd?.(moved)
  })

  useEffect(() => {
    if (!list.current || !scroller.current) return
    let isUnmounting = false
    const gesture = new DragToReorderGesture({
      list: list.current,
      scroller: scroller.current,
      startedBy,
      getMovableEntries: key => getEntries(key),
      show: setSorting,
      end: moved => {
        const change = () => {
          setSorting(undefined)
          reportEnd(moved)
        }
        // `flushSync` renders the new order at once. Otherwise the moved entry would be visible in its previous place
        // for a moment.
        if (isUnmounting) change()
        else flushSync(change)
      },
    })
    return () => {
      isUnmounting = true
      gesture.dispose()
    }
  }, [list, scroller, startedBy])

  return sorting
}
