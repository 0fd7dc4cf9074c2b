import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { type Moved, SortGesture, type SortHost } from './sort_gesture'
import type { Sorting } from './sorted'

interface SortingOptions extends Pick<SortHost, 'takenBy' | 'lift'> {
  readonly list: RefObject<HTMLElement | null>
  readonly scroller: RefObject<HTMLElement | null>
  readonly onMoved: (moved: Moved) => void
  /** Called after each drag, even if nothing was moved. */
  readonly onEnd?: (moved: Moved | undefined) => void
}

/** Lets the user sort a list by dragging. Returns the drag in progress, so that the list can make room, or undefined. */
export function useSorting({ list, scroller, takenBy, lift, onMoved, onEnd }: SortingOptions): Sorting | undefined {
  const [sorting, setSorting] = useState<Sorting>()
  const getEntries = useEffectEvent(lift)
  const reportEnd = useEffectEvent((moved: Moved | undefined) => {
    if (moved) onMoved(moved)
    onEnd?.(moved)
  })

  useEffect(() => {
    if (!list.current || !scroller.current) return
    let isUnmounting = false
    const gesture = new SortGesture({
      list: list.current,
      scroller: scroller.current,
      takenBy,
      lift: key => getEntries(key),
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
  }, [list, scroller, takenBy])

  return sorting
}
