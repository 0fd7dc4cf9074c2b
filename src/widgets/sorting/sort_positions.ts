/**
 * An entry of a list that the user can reorder. `start` is the distance from the top of the list, `size` the height
 * of the entry, both in pixels.
 */
export interface ListItemBounds {
  readonly key: string
  readonly start: number
  readonly size: number
}

/** A drag in progress: the entry at index `from` is over the place of the entry at index `to`. */
export interface ListItemDragState {
  readonly entries: readonly ListItemBounds[]
  readonly from: number
  readonly to: number
}

/**
 * Returns the index to which an entry has been dragged. The entry takes another entry's place after passing that
 * entry's center.
 */
export function getDragTargetIndex(entries: readonly ListItemBounds[], from: number, movedPx: number): number {
  const dragged = entries[from]
  if (!dragged) return from
  const top = dragged.start + movedPx
  const middle = ({ start, size }: ListItemBounds) => start + size / 2
  if (movedPx > 0) return entries.findLastIndex((entry, at) => at <= from || top + dragged.size > middle(entry))
  return entries.findIndex((entry, at) => at >= from || top < middle(entry))
}

/** Returns how far an entry has to move to make room for the dragged one, in pixels. */
export function getListItemShiftPx({ entries, from, to }: ListItemDragState, key: string): number {
  const dragged = entries[from]
  const at = entries.findIndex(entry => entry.key === key)
  if (!dragged || at < 0) return 0
  if (at > from && at <= to) return -dragged.size
  return at < from && at >= to ? dragged.size : 0
}

/** Returns the position of the dragged entry if it is dropped now. */
export function getListItemDropBounds({ entries, from, to }: ListItemDragState): ListItemBounds | undefined {
  const [dragged, target] = [entries[from], entries[to]]
  if (!dragged || !target) return undefined
  return { ...dragged, start: to > from ? target.start + target.size - dragged.size : target.start }
}
