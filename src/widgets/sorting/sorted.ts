/** A line of the list that can trade places with others: where it stands, in pixels from the list's top. */
export interface Entry {
  readonly key: string
  readonly start: number
  readonly size: number
}

/** One entry on its way: taken from one place of the entries, held over another. */
export interface Sorting {
  readonly entries: readonly Entry[]
  readonly from: number
  readonly to: number
}

/** The place that an entry is over when it has been moved so far: it passes the others at their middle. */
export function placeOver(entries: readonly Entry[], from: number, movedPx: number): number {
  const held = entries[from]
  if (!held) return from
  const top = held.start + movedPx
  const middle = ({ start, size }: Entry) => start + size / 2
  if (movedPx > 0) return entries.findLastIndex((entry, at) => at <= from || top + held.size > middle(entry))
  return entries.findIndex((entry, at) => at >= from || top < middle(entry))
}

/** How far the others give way, so that there is room where the held entry would land. */
export function shiftOf({ entries, from, to }: Sorting, key: string): number {
  const held = entries[from]
  const at = entries.findIndex(entry => entry.key === key)
  if (!held || at < 0) return 0
  if (at > from && at <= to) return -held.size
  return at < from && at >= to ? held.size : 0
}

/** Where the held entry would land. */
export function landingOf({ entries, from, to }: Sorting): Entry | undefined {
  const [held, target] = [entries[from], entries[to]]
  if (!held || !target) return undefined
  return { ...held, start: to > from ? target.start + target.size - held.size : target.start }
}
