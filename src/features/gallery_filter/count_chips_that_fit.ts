/** The number of chips that fit on one line. If some don't fit, the counter of hidden chips needs space, too. */
export function countChipsThatFit(widths: readonly number[], available: number, counter: number): number {
  let used = 0
  for (const [at, width] of widths.entries()) {
    const isLast = at === widths.length - 1
    if (width >= available - used - (isLast ? 0 : counter)) return at
    used += width
  }
  return widths.length
}
