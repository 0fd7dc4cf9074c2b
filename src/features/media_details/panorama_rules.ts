import type { Point, Size, Zoom } from '../../widgets/touch/zoom'
import { usualRatio } from './stage_rules'

// A panorama that fills the height of the screen and is moved sideways. Numbers only.

/** The panorama as it lies in the view. */
export interface Around {
  readonly view: Size
  readonly parts: number
  /** The last part joins the first: it goes on for ever in both directions. */
  readonly isEndless: boolean
}

export const partWidth = ({ view }: Around): number => view.height * usualRatio

/** One turn, as wide as it is drawn. */
const turnWidth = (around: Around, scale: number): number => partWidth(around) * around.parts * scale

/** No gap at an end; a whole one that is narrower than the view lies in its middle. */
export function keepAround({ x, y, scale }: Zoom, around: Around): Zoom {
  const { view, isEndless } = around
  const spare = view.width - turnWidth(around, scale)
  const inside = spare > 0 ? spare / 2 : Math.min(Math.max(x, spare), 0)
  return { x: isEndless ? x : inside, y: Math.min(Math.max(y, view.height * (1 - scale)), 0), scale }
}

/** What lies at `at` stays there. */
export function zoomAround(zoom: Zoom, at: Point, scale: number): Zoom {
  const factor = scale / zoom.scale
  return { x: at.x - (at.x - zoom.x) * factor, y: at.y - (at.y - zoom.y) * factor, scale }
}

/** So many times an endless panorama has to be there, so that its parts can always be laid where they are seen. */
export const copiesOf = (around: Around): number =>
  around.isEndless ? Math.max(1, Math.ceil((2 * around.view.width) / turnWidth(around, 1))) : 1

/** How far a thrown one may glide: the parts are laid out before it starts. */
export const longestGlide = (around: Around, scale: number): number =>
  Math.max(0, turnWidth(around, scale) * copiesOf(around) - around.view.width - 2 * partWidth(around) * scale)

/**
 * Where each part lies, in pixels of the unzoomed strip, for a view that goes from one place to another. A part that
 * has left at one side comes in again at the other; what is seen never jumps.
 */
export function placesAround(around: Around, from: Zoom, to: Zoom): readonly number[] {
  const width = partWidth(around)
  const count = around.parts * copiesOf(around)
  const places = Array.from({ length: count }, (_, part) => part * width)
  if (!around.isEndless) return places
  const middle = (around.view.width / 2 - (from.x + to.x) / 2) / to.scale
  return places.map(place => place + Math.round((middle - place - width / 2) / (count * width)) * count * width)
}
