import { getTextScale } from '../../theme/text_scale'
import type { CameraMapState } from './camera_map_bloc'

/** Height of an open card at the default text size. */
export const unscaledMapDeviceCardHeightPx = 256

const scaleWithText = (px: number): number => px * getTextScale()

export const getMapDeviceCardHeightPx = (): number => scaleWithText(unscaledMapDeviceCardHeightPx)

export const getHeatMapSheetHeightPx = (): number => scaleWithText(300)

interface MapSize {
  readonly width: number
  readonly height: number
}

/** From this width on, buttons have room beside a card. */
const wideScreenPx = 780
/** Height that the map's two columns of buttons need if one is above the other. */
const buttonsHeightPx = 424

/**
 * Whether there is room for the buttons that add markers, lines and areas. On small screens, other buttons would
 * cover them while a card is open.
 */
export const hasRoomForMapObjectButtons = (
  { mode, selectedId }: Pick<CameraMapState, 'mode' | 'selectedId'>,
  { width, height }: MapSize,
): boolean =>
  width >= wideScreenPx ||
  (mode === undefined && selectedId === undefined) ||
  height - getMapDeviceCardHeightPx() >= buttonsHeightPx

/** Whether the lower buttons fit above an open card in one column. */
export const hasRoomForButtonColumn = (buttonCount: number, { height }: MapSize): boolean =>
  height - getMapDeviceCardHeightPx() >= buttonCount * 48 + 32

/**
 * Returns the distance of the compass from the top of the map. The compass is below the buttons that add markers,
 * lines and areas. If these buttons are hidden, it's higher up.
 */
export function getMapCompassTopPx(state: Pick<CameraMapState, 'mode' | 'selectedId'>, size: MapSize): number {
  if (state.mode?.hidesControls) return 76
  return hasRoomForMapObjectButtons(state, size) ? 172 : 16
}
