import type { ImageZoomAndPosition, SizeInPixels, TouchPoint } from '../../widgets/touch/zoom'
import { defaultImageAspectRatio } from './media_gesture_rules'

// Calculations for a panorama that fills the height of the screen and moves sideways.

export interface PanoramaViewportAndParts {
  readonly view: SizeInPixels
  readonly parts: number
  /** Whether the first part follows the last one, so that the panorama is endless in both directions. */
  readonly isEndless: boolean
}

export const getPanoramaPartWidth = ({ view }: PanoramaViewportAndParts): number =>
  view.height * defaultImageAspectRatio

/** The width of the whole panorama on the screen, at the given zoom. */
const turnWidth = (panorama: PanoramaViewportAndParts, scale: number): number =>
  getPanoramaPartWidth(panorama) * panorama.parts * scale

/** Limits the position so that there is no gap at the ends. A panorama that is narrower than the view is centered. */
export function clampPanoramaPosition(
  { x, y, scale }: ImageZoomAndPosition,
  panorama: PanoramaViewportAndParts,
): ImageZoomAndPosition {
  const { view, isEndless } = panorama
  const spare = view.width - turnWidth(panorama, scale)
  const inside = spare > 0 ? spare / 2 : Math.min(Math.max(x, spare), 0)
  return { x: isEndless ? x : inside, y: Math.min(Math.max(y, view.height * (1 - scale)), 0), scale }
}

/** Changes the zoom. The point `at` stays in its place. */
export function zoomPanoramaAtPoint(zoom: ImageZoomAndPosition, at: TouchPoint, scale: number): ImageZoomAndPosition {
  const factor = scale / zoom.scale
  return { x: at.x - (at.x - zoom.x) * factor, y: at.y - (at.y - zoom.y) * factor, scale }
}

/** How many copies of an endless panorama are necessary to fill the view at any position. */
export const countCopiesToFillView = (panorama: PanoramaViewportAndParts): number =>
  panorama.isEndless ? Math.max(1, Math.ceil((2 * panorama.view.width) / turnWidth(panorama, 1))) : 1

/**
 * The maximum distance that the panorama glides after a fling. It is limited because the parts are positioned before
 * the animation starts and can't be moved during it.
 */
export const getMaxPanoramaFlingDistance = (panorama: PanoramaViewportAndParts, scale: number): number =>
  Math.max(
    0,
    turnWidth(panorama, scale) * countCopiesToFillView(panorama) -
      panorama.view.width -
      2 * getPanoramaPartWidth(panorama) * scale,
  )

/**
 * Returns the horizontal position of each part of a panorama while the view moves from `from` to `to`. The positions
 * are in unzoomed pixels. In a 360° panorama, parts that have left the view on one side are placed on the other side.
 */
export function getPanoramaPartPositions(
  panorama: PanoramaViewportAndParts,
  from: ImageZoomAndPosition,
  to: ImageZoomAndPosition,
): readonly number[] {
  const width = getPanoramaPartWidth(panorama)
  const count = panorama.parts * countCopiesToFillView(panorama)
  const places = Array.from({ length: count }, (_, part) => part * width)
  if (!panorama.isEndless) return places
  const middle = (panorama.view.width / 2 - (from.x + to.x) / 2) / to.scale
  return places.map(place => place + Math.round((middle - place - width / 2) / (count * width)) * count * width)
}
