import type { ImageZoomAndPosition, PinchPosition, SizeInPixels, TouchPoint } from '../../widgets/touch/zoom'

// Positions a photo under the round window that crops a deer's face. The photo always fills the window.

const maxZoom = 8

/** Returns the diameter of the round window, which is in the center of the view and as large as possible. */
export const getCropWindowDiameter = ({ width, height }: SizeInPixels): number => Math.min(width, height)

/** Returns the smallest size at which the photo still fills the round window. */
export function getPhotoSizeFillingCrop(photo: SizeInPixels, view: SizeInPixels): SizeInPixels {
  const scale = getCropWindowDiameter(view) / Math.min(photo.width, photo.height)
  return { width: photo.width * scale, height: photo.height * scale }
}

export const centerPhotoInView = (photo: SizeInPixels, view: SizeInPixels): ImageZoomAndPosition => ({
  x: (view.width - photo.width) / 2,
  y: (view.height - photo.height) / 2,
  scale: 1,
})

export function clampPhotoToCropWindow(
  { x, y, scale }: ImageZoomAndPosition,
  photo: SizeInPixels,
  view: SizeInPixels,
): ImageZoomAndPosition {
  const clamp = (at: number, room: number, length: number) => {
    const start = (room - getCropWindowDiameter(view)) / 2
    return Math.min(Math.max(at, room - start - length * scale), start)
  }
  return { x: clamp(x, view.width, photo.width), y: clamp(y, view.height, photo.height), scale }
}

export function zoomAroundPoint(
  factor: number,
  { x, y, scale }: ImageZoomAndPosition,
  around: TouchPoint,
): ImageZoomAndPosition {
  const next = Math.min(Math.max(scale * factor, 1), maxZoom)
  const growth = next / scale
  return { x: around.x - (around.x - x) * growth, y: around.y - (around.y - y) * growth, scale: next }
}

/** Applies a pinch gesture. The point between the two fingers stays between them. */
export function getCropZoomAfterPinch(
  startZoom: ImageZoomAndPosition,
  from: PinchPosition,
  to: PinchPosition,
): ImageZoomAndPosition {
  const { x, y, scale } = zoomAroundPoint(to.spread / from.spread, startZoom, from)
  return { x: x + to.x - from.x, y: y + to.y - from.y, scale }
}
