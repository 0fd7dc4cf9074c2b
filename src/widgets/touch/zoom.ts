// How a picture is enlarged and moved. Plain numbers, no elements: what the fingers do to them is the stage's business.

export interface Size {
  readonly width: number
  readonly height: number
}

export interface Point {
  readonly x: number
  readonly y: number
}

/** The page is enlarged from its upper left corner, then moved. */
export interface Zoom extends Point {
  readonly scale: number
}

/** Where a picture can be seen. */
export interface Frame {
  readonly visible: Size
  /** The picture as it fits into the frame, in its middle. */
  readonly picture: Size
  /** What the bars cover at the top and at the bottom. */
  readonly top: number
  readonly bottom: number
}

export const atRest: Zoom = { x: 0, y: 0, scale: 1 }

/** Below this difference two scales look the same. */
const sameScale = 0.01

export const isZoomed = ({ scale }: Zoom): boolean => scale > 1 + sameScale

/** As large as fits; `ratio` is width to height. */
export function fitInto(ratio: number, { width, height }: Size): Size {
  return width / height > ratio ? { width: ratio * height, height } : { width, height: width / ratio }
}

/**
 * Leaves no gap beside a picture that could fill the frame, and keeps a smaller one in the middle. A whole picture lies
 * where its page has it, also when a bar covers some of it.
 */
export function keepInside({ x, y, scale }: Zoom, { visible, picture, top, bottom }: Frame): Zoom {
  if (scale === 1) return atRest
  return {
    x: keepAxisInside(x, scale, visible.width, picture.width, 0, 0),
    y: keepAxisInside(y, scale, visible.height, picture.height, top, bottom),
    scale,
  }
}

function keepAxisInside(at: number, scale: number, visible: number, picture: number, start: number, end: number) {
  const free = visible - start - end
  if (free <= picture * scale) {
    const lowest = visible - end - ((picture + visible) / 2) * scale
    const highest = ((picture - visible) / 2) * scale + start
    return Math.max(lowest, Math.min(at, highest))
  }
  const gap = (free - picture * scale) / 2
  // With room to spare the bar at the start is ignored by half, which is the middle of the whole frame.
  const back = start === 0 ? 0 : ((start - end) / 2) * Math.min(gap / start, 1)
  return ((picture - visible) / 2) * scale + gap + start - back
}

/** Goes as near as it can, with the tapped point in the middle, or back to the whole picture. */
export function afterDoubleTap(zoom: Zoom, tapped: Point, largest: number, frame: Frame): Zoom {
  if (isZoomed(zoom)) return keepInside(atRest, frame)
  const { width, height } = frame.visible
  const near = { x: width / 2 - tapped.x * largest, y: height / 2 - tapped.y * largest, scale: largest }
  return keepInside(near, frame)
}

/** Two fingers: the point between them, and how far apart they are. */
export interface Pinch extends Point {
  readonly spread: number
}

/** What lay between the fingers stays between them. Beyond its limits the picture gives way only a little. */
export function afterPinch(begun: Zoom, from: Pinch, to: Pinch, largest: number): Zoom {
  const scale = resist((begun.scale * to.spread) / from.spread, largest)
  const factor = scale / begun.scale
  return { x: to.x - (from.x - begun.x) * factor, y: to.y - (from.y - begun.y) * factor, scale }
}

function resist(scale: number, largest: number): number {
  if (scale < 1) return scale ** 0.4
  return scale > largest ? largest * (scale / largest) ** 0.3 : scale
}

/** Where the picture comes to rest when the fingers let go; `around` stays where it is. */
export function settle(zoom: Zoom, around: Point, largest: number, frame: Frame): Zoom {
  const scale = Math.min(Math.max(zoom.scale, 1), largest)
  const factor = scale / zoom.scale
  const x = around.x - (around.x - zoom.x) * factor
  const y = around.y - (around.y - zoom.y) * factor
  return keepInside(scale < 1 + sameScale ? atRest : { x, y, scale }, frame)
}

/** The same part of the picture in another frame: the phone was turned, or the picture turned out wider. */
export function inNewFrame({ x, y, scale }: Zoom, before: Frame, now: Frame): Zoom {
  const growth = now.picture.width / before.picture.width
  const move = (at: number, side: 'width' | 'height') => {
    const former = before.visible[side]
    const corner = at + ((former - before.picture[side]) / 2) * scale
    const room = now.visible[side] - now.picture[side]
    return corner * growth - (room / 2) * scale + (now.visible[side] - former * growth) / 2
  }
  return keepInside({ x: move(x, 'width'), y: move(y, 'height'), scale }, now)
}
