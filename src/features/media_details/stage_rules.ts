import type { Size } from '../../widgets/touch/zoom'

// What a drag on the stage comes to. Speeds are in pixels per millisecond.

/** Pictures of the cameras are this wide; the space for one is kept before it is there. */
export const usualRatio = 16 / 9

const flingSpeed = 0.3

interface Swipe {
  /** How far the page is from its place; who swipes fast catches it while it still comes in. */
  readonly at: number
  /** How far this finger has moved it. */
  readonly dragged: number
  readonly speed: number
  readonly width: number
}

/** The page that a sideways drag ends on, counted from the present one. */
export function pageAfterDrag({ at, dragged, speed, width }: Swipe): -1 | 0 | 1 {
  const isFling = Math.abs(speed) > flingSpeed
  // Thrown back, it stays.
  if (isFling && Math.sign(speed) !== Math.sign(dragged)) return 0
  if (!isFling && Math.abs(at) < width / 2) return 0
  return (isFling ? dragged : at) < 0 ? 1 : -1
}

/** How far something follows the finger that is already at its end. */
export function rubber(beyond: number, size: number): number {
  const pull = Math.abs(beyond) / size
  return Math.sign(beyond) * size * (1 - 1 / (pull * 0.55 + 1))
}

/** How far the information is pulled up when it lies open, just below the picture under the bar and what is at its foot. */
export function openOffset({ width, height }: Size, bar: number, foot = 0): number {
  return Math.max(0, height - Math.min(height - bar, width / usualRatio + foot) - bar)
}

const enough = 50
const frameMs = 16

interface Pull {
  /** Offsets when the finger came down and when it left. */
  readonly from: number
  readonly to: number
  /** Upwards. */
  readonly speed: number
  /** The offset that lies open, and the one that shows the end of a long text. */
  readonly open: number
  readonly end: number
  readonly bar: number
}

/** Where the information comes to rest: away, open, or anywhere within a text that is longer than the screen. */
export function offsetAfterPull({ from, to, speed, open, end, bar }: Pull): number {
  const reached = to + speed * frameMs
  if (from < open) return reached > enough ? open : 0
  if (from === open && reached < open) return open - reached > enough ? 0 : open
  if (reached < open + bar && reached < from) return open
  const glide = 300
  return Math.min(Math.max(to + speed * glide, open), end)
}
