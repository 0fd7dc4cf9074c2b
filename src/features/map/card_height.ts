import type { MapMode } from './map_part'

/** Of the open card at 100 % text. */
export const cardHeightPx = 256

/** For this reader, whose text may be larger. */
const inReadersSize = (px: number): number =>
  (px / 16) * Number.parseFloat(getComputedStyle(document.documentElement).fontSize)

/** What the open card covers of the map. */
export const cardHeight = (): number => inReadersSize(cardHeightPx)

/** What a sheet with the cameras of a tapped point covers of it. */
export const heatSheetHeight = (): number => inReadersSize(300)

/** Where there is room under the buttons for markers, lines and areas, or under the one that ends work on them. */
export const belowObjectButtons = (mode: MapMode | undefined): number => (mode?.isAlone ? 76 : 172)
