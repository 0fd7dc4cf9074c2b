import { textScale } from '../../theme/text_scale'
import type { CameraMapState } from './camera_map_bloc'

/** Of the open card at 100 % text. */
export const cardHeightPx = 256

/** For this reader, whose text may be larger. */
const inReadersSize = (px: number): number => px * textScale()

/** What the open card covers of the map. */
export const cardHeight = (): number => inReadersSize(cardHeightPx)

/** What a sheet with the cameras of a tapped point covers of it. */
export const heatSheetHeight = (): number => inReadersSize(300)

interface MapSize {
  readonly width: number
  readonly height: number
}

/** Here a card leaves the buttons their place beside it. */
const besideCardPx = 780
/** Both columns of buttons, one above the other. */
const buttonsPx = 424

/** On a low screen the buttons for markers, lines and areas would lie under those that stand over a card. */
export const hasPlaceForObjectButtons = (
  { mode, selectedId }: Pick<CameraMapState, 'mode' | 'selectedId'>,
  { width, height }: MapSize,
): boolean =>
  width >= besideCardPx || (mode === undefined && selectedId === undefined) || height - cardHeight() >= buttonsPx

/** Where there is room at the right edge under those buttons, or under the one that ends work on them. */
export function belowObjectButtons(state: Pick<CameraMapState, 'mode' | 'selectedId'>, size: MapSize): number {
  if (state.mode?.isAlone) return 76
  return hasPlaceForObjectButtons(state, size) ? 172 : 16
}
