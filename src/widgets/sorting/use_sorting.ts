import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { SortGesture, type SortHost, type SortResult } from './sort_gesture'
import type { SortDrag } from './sort_positions'

interface SortingOptions extends Pick<SortHost, 'startedBy' | 'getMovableEntries'> {
  readonly list: RefObject<HTMLElement | null>
  readonly scroller: RefObject<HTMLElement | null>
  readonly onMoved: (moved: SortResult) => void
  /** Called after each drag, even if nothing was moved. */
  readonly onEnd?: (moved: SortResult | undefined) => void
}

/** Lets the user sort a list by dragging. Returns the drag in progress, so that the list can make room, or undefined. */
export function useSorting({
  list,
  scroller,
  startedBy,
  getMovableEntries,
  onMoved,
  onEnd,
}: SortingOptions): SortDrag | undefined {
  const [sorting, setSorting] = useState<SortDrag>()
  const getEntries = useEffectEvent(getMovableEntries)
  const reportEnd = useEffectEvent((moved: SortResult | undefined) => {
    if (moved) onMoved(moved)
    onEnd?.(moved)
  })

  useEffect(() => {
    if (!list.current || !scroller.current) return
    let isUnmounting = false
    const gesture = new SortGesture({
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
        // Renders synchronously. Otherwise the entry would be visible in its previous place for a moment.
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
