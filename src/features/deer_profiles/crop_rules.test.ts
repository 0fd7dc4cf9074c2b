import { expect, it } from 'vitest'
import { centred, keepCovering, laidOut, pinched, zoomedBy } from './crop_rules'

const view = { width: 400, height: 600 }
const upright = laidOut({ width: 800, height: 1200 }, view)
const wide = laidOut({ width: 1600, height: 800 }, view)

it('fills the window with the photo initially', () => {
  expect(centred(upright, view)).toEqual({ x: 0, y: 0, scale: 1 })
  expect(centred(wide, view)).toEqual({ x: -200, y: 100, scale: 1 })
  expect(laidOut({ width: 1600, height: 900 }, { width: 900, height: 400 }).height).toBe(400)
})

it('limits the movement so that the photo always fills the window', () => {
  expect(keepCovering({ x: 0, y: 300, scale: 1 }, upright, view)).toEqual({ x: 0, y: 100, scale: 1 })
  expect(keepCovering({ x: -900, y: -50, scale: 1 }, wide, view)).toEqual({ x: -400, y: 100, scale: 1 })
  expect(keepCovering({ x: -900, y: -900, scale: 2 }, wide, view)).toEqual({ x: -900, y: -300, scale: 2 })
})

it('zooms around the point between the fingers, up to eight times', () => {
  const begun = centred(upright, view)
  const from = { x: 100, y: 200, spread: 50 }
  expect(pinched(begun, from, { x: 120, y: 200, spread: 100 })).toEqual({ x: -80, y: -200, scale: 2 })
  expect(pinched(begun, from, { ...from, spread: 10 }).scale).toBe(1)
  expect(zoomedBy(100, begun, from).scale).toBe(8)
})
