/** Parts stand side by side on an endless strip. Those that left it two steps ago go round to its end. */
export function placeInStrip(index: number, step: number, length: number): number {
  const first = step - 2
  return first + ((((index - first) % length) + length) % length)
}
