/** How many chips fit on the line, with room for the counter unless all of them do. */
export function countFitting(widths: readonly number[], available: number, counter: number): number {
  let used = 0
  for (const [at, width] of widths.entries()) {
    const isLast = at === widths.length - 1
    if (width >= available - used - (isLast ? 0 : counter)) return at
    used += width
  }
  return widths.length
}
