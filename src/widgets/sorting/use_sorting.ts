import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { type Moved, SortGesture, type SortHost } from './sort_gesture'
import type { Sorting } from './sorted'

interface SortingOptions extends Pick<SortHost, 'takenBy' | 'lift'> {
  readonly list: RefObject<HTMLElement | null>
  readonly scroller: RefObject<HTMLElement | null>
  readonly onMoved: (moved: Moved) => void
  /** Also when nothing was moved. */
  readonly onEnd?: (moved: Moved | undefined) => void
}

/** Lets the user sort a list by finger. Gives what is on its way, for the list to make room. */
export function useSorting({ list, scroller, takenBy, lift, onMoved, onEnd }: SortingOptions): Sorting | undefined {
  const [sorting, setSorting] = useState<Sorting>()
  const liftNow = useEffectEvent(lift)
  const tell = useEffectEvent((moved: Moved | undefined) => {
    if (moved) onMoved(moved)
    onEnd?.(moved)
  })

  useEffect(() => {
    if (!list.current || !scroller.current) return
    let isLeaving = false
    const gesture = new SortGesture({
      list: list.current,
      scroller: scroller.current,
      takenBy,
      lift: key => liftNow(key),
      show: setSorting,
      end: moved => {
        const change = () => {
          setSorting(undefined)
          tell(moved)
        }
        // In one go: else the entry would be seen in its old place for a moment.
        if (isLeaving) change()
        else flushSync(change)
      },
    })
    return () => {
      isLeaving = true
      gesture.dispose()
    }
  }, [list, scroller, takenBy])

  return sorting
}
