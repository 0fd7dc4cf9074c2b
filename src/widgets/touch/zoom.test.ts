import { describe, expect, it } from 'vitest'
import {
  defaultImageZoom,
  getImageSizeToFitFrame,
  getZoomAfterDoubleTap,
  getZoomAfterPinchEnd,
  getZoomAfterResize,
  getZoomDuringPinch,
  type ImageFrameLayout,
  keepZoomedImageInFrame,
} from './zoom'

const frameOf = (width: number, height: number, ratio = 16 / 9, top = 0): ImageFrameLayout => {
  const visible = { width, height }
  return { visible, image: getImageSizeToFitFrame(ratio, visible), top, bottom: 0 }
}
const portrait = frameOf(400, 800)

describe('getImageSizeToFitFrame', () => {
  it.each([
    [16 / 9, { width: 400, height: 800 }, { width: 400, height: 225 }],
    [16 / 9, { width: 900, height: 450 }, { width: 800, height: 450 }],
  ])('%d in %o', (ratio, visible, picture) => expect(getImageSizeToFitFrame(ratio, visible)).toEqual(picture))
})

describe('double tap', () => {
  it.each([
    [
      { x: 100, y: 300 },
      { x: -200, y: -1150, scale: 4 },
    ],
    [
      { x: 100, y: 400 },
      { x: -200, y: -1200, scale: 4 },
    ],
    [
      { x: 0, y: 400 },
      { x: 0, y: -1200, scale: 4 },
    ],
    [
      { x: 400, y: 800 },
      { x: -1200, y: -1250, scale: 4 },
    ],
  ])('at %o', (tapped, near) => expect(getZoomAfterDoubleTap(defaultImageZoom, tapped, 4, portrait)).toEqual(near))

  it('returns to the whole image from any zoom level', () => {
    expect(getZoomAfterDoubleTap({ x: -30, y: -70, scale: 1.4 }, { x: 9, y: 9 }, 4, portrait)).toEqual(defaultImageZoom)
  })
})

describe('keepZoomedImageInFrame', () => {
  it('centers a small image on the screen, even if a bar covers the top', () => {
    expect(keepZoomedImageInFrame({ x: 90, y: -90, scale: 1 }, frameOf(400, 800, 16 / 9, 56))).toEqual(defaultImageZoom)
  })

  it('keeps a whole image in its place, even if a bar covers a part of it', () => {
    expect(keepZoomedImageInFrame(defaultImageZoom, frameOf(1280, 800, 16 / 9, 56))).toEqual(defaultImageZoom)
  })

  it('lets a zoomed image move down until its upper edge reaches the bar', () => {
    const { y } = keepZoomedImageInFrame({ x: 0, y: 999, scale: 4 }, frameOf(400, 800, 16 / 9, 56))
    const upperEdge = y + ((800 - 225) / 2) * 4
    expect(upperEdge).toBe(56)
  })
})

describe('pinch', () => {
  it('keeps the point between the fingers between them', () => {
    const from = { x: 200, y: 400, spread: 100 }
    const zoom = getZoomDuringPinch(defaultImageZoom, from, { x: 220, y: 380, spread: 200 }, 4)
    expect(zoom).toEqual({ x: 220 - 400, y: 380 - 800, scale: 2 })
  })

  it.each([
    ['too large', 9, 4],
    ['too small', 0.5, 1],
  ])('exceeds the limit only a little, and returns to it: %s', (_, spread, end) => {
    const middle = { x: 200, y: 400 }
    const zoom = getZoomDuringPinch(defaultImageZoom, { ...middle, spread: 1 }, { ...middle, spread }, 4)
    expect(Math.abs(zoom.scale - end)).toBeLessThan(Math.abs(spread - end))
    expect(getZoomAfterPinchEnd(zoom, middle, 4, portrait).scale).toBeCloseTo(end)
  })
})

describe('getZoomAfterResize', () => {
  it('keeps the center of the image in the center when the phone is rotated', () => {
    const centered = { x: -200, y: -400, scale: 2 }
    expect(getZoomAfterResize(centered, portrait, frameOf(800, 400))).toEqual({ x: -400, y: -200, scale: 2 })
  })
  it('still shows the whole image if it wasn’t zoomed', () => {
    expect(getZoomAfterResize(defaultImageZoom, portrait, frameOf(800, 400))).toEqual(defaultImageZoom)
    expect(getZoomAfterResize(defaultImageZoom, portrait, frameOf(400, 800, 4 / 3))).toEqual(defaultImageZoom)
  })
})
