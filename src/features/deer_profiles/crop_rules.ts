import type { Pinch, Point, Size, Zoom } from '../../widgets/touch/zoom'

// How a photo lies under the round window that a face is cut out with. Whatever the fingers do, the window is full.

const largest = 8

/** The window's width. It lies in the middle of the view and fills it where it is narrow. */
export const windowOf = ({ width, height }: Size): number => Math.min(width, height)

/** The photo as small as it may be: its shorter side is as long as the window is wide. */
export function laidOut(photo: Size, view: Size): Size {
  const scale = windowOf(view) / Math.min(photo.width, photo.height)
  return { width: photo.width * scale, height: photo.height * scale }
}

export const centred = (photo: Size, view: Size): Zoom => ({
  x: (view.width - photo.width) / 2,
  y: (view.height - photo.height) / 2,
  scale: 1,
})

export function keepCovering({ x, y, scale }: Zoom, photo: Size, view: Size): Zoom {
  const keep = (at: number, room: number, length: number) => {
    const start = (room - windowOf(view)) / 2
    return Math.min(Math.max(at, room - start - length * scale), start)
  }
  return { x: keep(x, view.width, photo.width), y: keep(y, view.height, photo.height), scale }
}

/** What lies at a point stays there. */
export function zoomedBy(factor: number, { x, y, scale }: Zoom, around: Point): Zoom {
  const next = Math.min(Math.max(scale * factor, 1), largest)
  const growth = next / scale
  return { x: around.x - (around.x - x) * growth, y: around.y - (around.y - y) * growth, scale: next }
}

/** What lay between two fingers stays between them. */
export function pinched(begun: Zoom, from: Pinch, to: Pinch): Zoom {
  const { x, y, scale } = zoomedBy(to.spread / from.spread, begun, from)
  return { x: x + to.x - from.x, y: y + to.y - from.y, scale }
}
