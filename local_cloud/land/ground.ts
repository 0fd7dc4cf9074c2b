import { noise } from '../pictures/random'

// The lie of the land, the same at every start. All of it comes from smooth noise over metres of the flat map.

/** 0 along the middle of a stream. */
export const streamAt = (x: number, y: number) => (noise(x / 5200, y / 5200 + 40, 4) - 0.5) * 5200
const streamDistance = (x: number, y: number) => Math.abs(streamAt(x, y))

/** Metres above the sea. Streams run in valleys. */
export function heightAt(x: number, y: number, octaves = 6): number {
  const hills = noise(x / 4200 + 7, y / 4200, octaves)
  const valley = Math.min(1, streamDistance(x, y) / 900)
  return 180 + hills * 260 * (0.35 + 0.65 * valley)
}

/** Above 0 is water: streams, and ponds where they widen. */
export function waterAt(x: number, y: number): number {
  const width = 10 + 240 * Math.max(0, noise(x / 1500, y / 1500 + 80, 2) - 0.62)
  return width - streamDistance(x, y)
}

/** Above 0 are woods. They like slopes and streams. */
export function woodsAt(x: number, y: number, octaves = 5): number {
  return noise(x / 2600 + 20, y / 2600, octaves) - 0.47
}

/** 0 on a trail. */
export const trailAt = (x: number, y: number) => noise(x / 1700, y / 1700 + 200, 3) - 0.52

/** Roads follow the old survey lines. */
export const mileM = 1950
const wobble = (along: number) => (noise(along / 900, 5, 2) - 0.5) * 160
export const roadEastAt = (x: number, row: number) => row * mileM + wobble(x)
export const roadNorthAt = (y: number, column: number) => column * mileM + wobble(y + 5000)

export function roadDistance(x: number, y: number): number {
  const toEast = Math.abs(y - roadEastAt(x, Math.round(y / mileM)))
  const toNorth = Math.abs(x - roadNorthAt(y, Math.round(x / mileM)))
  return Math.min(toEast, toNorth)
}

const cropM = 330
/** Open land is worked in strips. Each has a number of its own between 0 and 1. */
export function fieldAt(x: number, y: number): number {
  const row = Math.floor(y / cropM)
  const column = Math.floor(x / cropM + (row % 3) * 0.33)
  return noise(column * 7.31 + 0.5, row * 5.77 + 0.5, 1)
}
