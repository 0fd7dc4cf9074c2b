// Calculations for zooming and moving an image. They don't access the DOM.

export interface SizeInPixels {
  readonly width: number
  readonly height: number
}

export interface TouchPoint {
  readonly x: number
  readonly y: number
}

/**
 * Zoom and position of an image. The element that contains the image is scaled from its upper left corner, then moved
 * by `x` and `y`.
 */
export interface ImageZoomAndPosition extends TouchPoint {
  readonly scale: number
}

/** The frame in which an image is visible. */
export interface ImageFrameLayout {
  readonly visible: SizeInPixels
  /** Size of the image when it isn't zoomed. It is centered in the frame. */
  readonly image: SizeInPixels
  /** Heights of the bars that cover the top and the bottom of the frame. */
  readonly top: number
  readonly bottom: number
}

export const defaultImageZoom: ImageZoomAndPosition = { x: 0, y: 0, scale: 1 }

/** Whether the image is zoomed in. A difference of 1 % doesn't count, since it isn't visible. */
export const isZoomed = ({ scale }: Pick<ImageZoomAndPosition, 'scale'>): boolean => scale > 1.01

/** Returns the largest size that fits. `ratio` is width divided by height. */
export function getImageSizeToFitFrame(ratio: number, { width, height }: SizeInPixels): SizeInPixels {
  return width / height > ratio ? { width: ratio * height, height } : { width, height: width / ratio }
}

/**
 * Limits the position of a zoomed image. If the image is large enough to fill the frame, there is never a gap beside
 * it. A smaller image is centered. An image that isn't zoomed keeps its place in the page, even if a bar covers a
 * part of it.
 */
export function keepZoomedImageInFrame(
  { x, y, scale }: ImageZoomAndPosition,
  { visible, image, top, bottom }: ImageFrameLayout,
): ImageZoomAndPosition {
  if (scale === 1) return defaultImageZoom
  return {
    x: keepAxisInside(x, scale, visible.width, image.width, 0, 0),
    y: keepAxisInside(y, scale, visible.height, image.height, top, bottom),
    scale,
  }
}

function keepAxisInside(at: number, scale: number, visibleSize: number, imageSize: number, start: number, end: number) {
  const free = visibleSize - start - end
  if (free <= imageSize * scale) {
    const lowest = visibleSize - end - ((imageSize + visibleSize) / 2) * scale
    const highest = ((imageSize - visibleSize) / 2) * scale + start
    return Math.max(lowest, Math.min(at, highest))
  }
  // The distance from each bar to the image if the image is centered between the two bars.
  const gap = (free - imageSize * scale) / 2
  // How far the image is moved from there toward the center of the whole frame. A small image is centered in the whole
  // frame, including the parts that the bars cover. As the image grows, its center moves toward the center of the area
  // between the bars.
  const back = start === 0 ? 0 : ((start - end) / 2) * Math.min(gap / start, 1)
  return ((imageSize - visibleSize) / 2) * scale + gap + start - back
}

/** Zooms in on the tapped point as far as possible. If the image is already zoomed, shows the whole image again. */
export function getZoomAfterDoubleTap(
  zoom: ImageZoomAndPosition,
  tapped: TouchPoint,
  maxScale: number,
  frame: ImageFrameLayout,
): ImageZoomAndPosition {
  if (isZoomed(zoom)) return defaultImageZoom
  const { width, height } = frame.visible
  const zoomed = { x: width / 2 - tapped.x * maxScale, y: height / 2 - tapped.y * maxScale, scale: maxScale }
  return keepZoomedImageInFrame(zoomed, frame)
}

/** Two fingers: the point between them, and their distance. */
export interface PinchPosition extends TouchPoint {
  readonly spread: number
}

/** Returns the zoom during a pinch. The image follows the fingers, but can exceed its limits only a little. */
export function getZoomDuringPinch(
  begun: ImageZoomAndPosition,
  from: PinchPosition,
  to: PinchPosition,
  maxScale: number,
): ImageZoomAndPosition {
  const scale = resist((begun.scale * to.spread) / from.spread, maxScale)
  const factor = scale / begun.scale
  return { x: to.x - (from.x - begun.x) * factor, y: to.y - (from.y - begun.y) * factor, scale }
}

function resist(scale: number, maxScale: number): number {
  if (scale < 1) return scale ** 0.4
  return scale > maxScale ? maxScale * (scale / maxScale) ** 0.3 : scale
}

/** Limits the zoom at the end of a pinch gesture. The point `around` stays in its place. */
export function getZoomAfterPinchEnd(
  zoom: ImageZoomAndPosition,
  around: TouchPoint,
  maxScale: number,
  frame: ImageFrameLayout,
): ImageZoomAndPosition {
  const scale = Math.min(Math.max(zoom.scale, 1), maxScale)
  if (!isZoomed({ scale })) return defaultImageZoom
  const factor = scale / zoom.scale
  const x = around.x - (around.x - zoom.x) * factor
  const y = around.y - (around.y - zoom.y) * factor
  return keepZoomedImageInFrame({ x, y, scale }, frame)
}

/** Returns the zoom that shows the same part of the image after the size of the screen or the image has changed. */
export function getZoomAfterResize(
  { x, y, scale }: ImageZoomAndPosition,
  before: ImageFrameLayout,
  now: ImageFrameLayout,
): ImageZoomAndPosition {
  const growth = now.image.width / before.image.width
  const move = (at: number, side: 'width' | 'height') => {
    const previousSize = before.visible[side]
    const corner = at + ((previousSize - before.image[side]) / 2) * scale
    const room = now.visible[side] - now.image[side]
    return corner * growth - (room / 2) * scale + (now.visible[side] - previousSize * growth) / 2
  }
  return keepZoomedImageInFrame({ x: move(x, 'width'), y: move(y, 'height'), scale }, now)
}
