/** The position of a part on an endless strip. Parts that left the screen two steps ago move to the end of the strip. */
export function getPanoramaPartPosition(index: number, step: number, length: number): number {
  const first = step - 2
  return first + ((((index - first) % length) + length) % length)
}
