/** Of the open card at 100 % text. */
export const cardHeightPx = 256

/** For this reader, whose text may be larger. */
const inReadersSize = (px: number): number =>
  (px / 16) * Number.parseFloat(getComputedStyle(document.documentElement).fontSize)

/** What the open card covers of the map. */
export const cardHeight = (): number => inReadersSize(cardHeightPx)

/** What a sheet with the cameras of a tapped point covers of it. */
export const heatSheetHeight = (): number => inReadersSize(300)
