import { GripVertical } from 'lucide-react'
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { IconButton } from '../touch/button'
import { listReorderingTexts as texts } from './list_reordering_texts'
import { MoveListItemSheet } from './move_list_item_sheet'
import { ScreenReaderMessage } from './screen_reader_message'
import { getListItemShiftPx, type ListItemBounds } from './sort_positions'
import styles from './sortable_rows.module.css'
import { useDragToReorder } from './use_drag_to_reorder'

interface SortableRowsProps<T> {
  readonly scroller: RefObject<HTMLElement | null>
  readonly items: readonly T[]
  readonly keyOf: (item: T) => string
  readonly nameOf: (item: T) => string
  /** Moves the item at `from` in front of the item at `to`, or to the end if `to` is the number of items. */
  readonly onMove: (from: number, to: number) => void
  /** Content of a row, beside its handle. */
  readonly children: (item: T) => ReactNode
}

/**
 * List that the user can sort. Rows are dragged by their handles. A tap on a handle opens a sheet with the possible
 * moves, for users who can't drag.
 */
export function SortableRows<T>({ scroller, items, keyOf, nameOf, onMove, children }: SortableRowsProps<T>) {
  const feedback = useDependency(Feedback)
  const list = useRef<HTMLUListElement>(null)
  const [announcement, setAnnouncement] = useState('')
  const placeOf = (key: string) => items.findIndex(item => keyOf(item) === key)
  const sorting = useDragToReorder({
    list,
    scroller,
    startedBy: 'handle',
    getMovableEntries: () => entriesIn(list.current),
    onMoved: ({ key, before }) => {
      const from = placeOf(key)
      if (from >= 0) onMove(from, before === undefined ? items.length : placeOf(before))
    },
  })

  const offerMoves = async (item: T) => {
    const at = items.indexOf(item)
    const place = await feedback.sheet(MoveListItemSheet, { name: nameOf(item), at, count: items.length })
    if (place === undefined) return
    onMove(at, place > at ? place + 1 : place)
    setAnnouncement(texts.place(nameOf(item), place + 1, items.length))
  }
  return (
    <>
      <ul ref={list} className={styles.rows} data-sorting={sorting !== undefined}>
        {items.map(item => {
          const key = keyOf(item)
          const shift = sorting && getListItemShiftPx(sorting, key)
          return (
            <li key={key} className={styles.row} data-sort-key={key} style={shift ? { translate: `0 ${shift}px` } : {}}>
              <IconButton
                icon={GripVertical}
                className={styles.handle}
                aria-label={texts.move(nameOf(item))}
                data-sort-handle
                onClick={() => void offerMoves(item)}
              />
              <div className={styles.content}>{children(item)}</div>
            </li>
          )
        })}
      </ul>
      <ScreenReaderMessage text={announcement} />
    </>
  )
}

function entriesIn(list: HTMLElement | null): readonly ListItemBounds[] {
  const rows = list?.querySelectorAll<HTMLElement>('[data-sort-key]') ?? []
  return Array.from(rows, row => ({ key: row.dataset.sortKey ?? '', start: row.offsetTop, size: row.offsetHeight }))
}
