/** Of the open card at 100 % text. */
export const cardHeightPx = 256

/** What it covers of the map for this reader, whose text may be larger. */
export function cardHeight(): number {
  return (cardHeightPx / 16) * Number.parseFloat(getComputedStyle(document.documentElement).fontSize)
}
