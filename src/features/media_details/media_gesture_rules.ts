import type { SizeInPixels } from '../../widgets/touch/zoom'

// Calculates where a page or the information panel comes to rest after a drag. Speeds are in pixels per millisecond.

/** The usual aspect ratio of the cameras' images. Used until an image is loaded. */
export const defaultImageAspectRatio = 16 / 9

const flingSpeed = 0.3

interface Swipe {
  /**
   * How far the page is from its resting position. This can differ from `dragged`: with fast swipes, a drag can begin
   * while the page is still moving into place.
   */
  readonly at: number
  /** How far this drag has moved the page. */
  readonly dragged: number
  readonly speed: number
  readonly width: number
}

/** The page that a horizontal drag ends on, relative to the current one. */
export function getPageChangeAfterDrag({ at, dragged, speed, width }: Swipe): -1 | 0 | 1 {
  const isFling = Math.abs(speed) > flingSpeed
  // The user has dragged the page aside and flung it back, so it stays the current one.
  if (isFling && Math.sign(speed) !== Math.sign(dragged)) return 0
  if (!isFling && Math.abs(at) < width / 2) return 0
  return (isFling ? dragged : at) < 0 ? 1 : -1
}

/**
 * How far an element moves if the user drags it beyond its end. The further the finger moves, the less the element
 * follows.
 */
export function getOverscrollOffset(beyond: number, size: number): number {
  const pull = Math.abs(beyond) / size
  return Math.sign(beyond) * size * (1 - 1 / (pull * 0.55 + 1))
}

/**
 * The height of the open information panel in pixels. The app bar, the image and the space below the image (`foot`)
 * stay visible above the panel.
 */
export function getOpenInformationPanelHeight({ width, height }: SizeInPixels, bar: number, foot = 0): number {
  return Math.max(0, height - Math.min(height - bar, width / defaultImageAspectRatio + foot) - bar)
}

const minPull = 50
const frameMs = 16

interface Pull {
  /** The offsets of the information panel at the start and at the end of the drag. */
  readonly from: number
  readonly to: number
  /** Speed of the finger at the end of the drag. Positive if it moved up. */
  readonly speed: number
  /** Offsets at which the panel is open (`open`), and scrolled to the end of its text (`end`). */
  readonly open: number
  readonly end: number
  readonly bar: number
}

/**
 * The offset of the information panel after a drag. The panel is then closed, open, or scrolled to any position if
 * its text is longer than the screen.
 */
export function getInformationPanelOffsetAfterDrag({ from, to, speed, open, end, bar }: Pull): number {
  const reached = to + speed * frameMs
  if (from < open) return reached > minPull ? open : 0
  if (from === open && reached < open) return open - reached > minPull ? 0 : open
  if (reached < open + bar && reached < from) return open
  const glide = 300
  return Math.min(Math.max(to + speed * glide, open), end)
}
