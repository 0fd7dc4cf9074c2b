import { expect, it } from 'vitest'
import {
  centerPhotoInView,
  clampPhotoToCropWindow,
  getCropZoomAfterPinch,
  getPhotoSizeFillingCrop,
  zoomAroundPoint,
} from './crop_geometry'

const view = { width: 400, height: 600 }
const upright = getPhotoSizeFillingCrop({ width: 800, height: 1200 }, view)
const wide = getPhotoSizeFillingCrop({ width: 1600, height: 800 }, view)

it('fills the window with the photo initially', () => {
  expect(centerPhotoInView(upright, view)).toEqual({ x: 0, y: 0, scale: 1 })
  expect(centerPhotoInView(wide, view)).toEqual({ x: -200, y: 100, scale: 1 })
  expect(getPhotoSizeFillingCrop({ width: 1600, height: 900 }, { width: 900, height: 400 }).height).toBe(400)
})

it('limits the movement so that the photo always fills the window', () => {
  expect(clampPhotoToCropWindow({ x: 0, y: 300, scale: 1 }, upright, view)).toEqual({ x: 0, y: 100, scale: 1 })
  expect(clampPhotoToCropWindow({ x: -900, y: -50, scale: 1 }, wide, view)).toEqual({ x: -400, y: 100, scale: 1 })
  expect(clampPhotoToCropWindow({ x: -900, y: -900, scale: 2 }, wide, view)).toEqual({ x: -900, y: -300, scale: 2 })
})

it('zooms around the point between the fingers, up to eight times', () => {
  const startZoom = centerPhotoInView(upright, view)
  const from = { x: 100, y: 200, spread: 50 }
  expect(getCropZoomAfterPinch(startZoom, from, { x: 120, y: 200, spread: 100 })).toEqual({ x: -80, y: -200, scale: 2 })
  expect(getCropZoomAfterPinch(startZoom, from, { ...from, spread: 10 }).scale).toBe(1)
  expect(zoomAroundPoint(100, startZoom, from).scale).toBe(8)
})
