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

/** How far the survey lines lie from their place here. */
export const driftEastAt = (y: number) => wobble(y + 5000)
export const driftSouthAt = (x: number) => wobble(x)

interface Field {
  /** Between 0 and 1, its own. */
  readonly kind: number
  /** To the next hedge. */
  readonly edgeM: number
  /** Whether it's worked from west to east. */
  readonly isWide: boolean
}

const smallestM2 = 30_000
const spreadM2 = 200_000

const mix = (seed: number): number => {
  const mixed = Math.imul(seed ^ (seed >>> 15), 0x2c1b3c6d)
  return Math.imul(mixed ^ (mixed >>> 12), 0x297a2d39) ^ (mixed >>> 15)
}
/** One of four numbers between 0 and 1 that are in a seed. */
const partOf = (seed: number, byte: number) => ((seed >>> (byte * 8)) & 255) / 255

/**
 * The fields between the roads. Each square of the survey is parted once and again, a little askew, until its pieces are
 * of the size that somebody works. `x` and `y` are without the drift of the lines.
 */
export function fieldAt(x: number, y: number): Field {
  const [column, row] = [Math.floor(x / mileM), Math.floor(y / mileM)]
  let [right, down] = [x / mileM - column, y / mileM - row]
  let [width, height] = [mileM, mileM]
  let seed = mix(column * 7919 + row * 104_729)
  let edgeM = Number.POSITIVE_INFINITY
  while (width * height > smallestM2 + spreadM2 * partOf(seed, 0)) {
    const isUpright = width > height * (0.7 + 0.6 * partOf(seed, 1))
    const share = 0.33 + 0.34 * partOf(seed, 2)
    const [along, beside] = isUpright ? [right, down] : [down, right]
    const line = share + (partOf(seed, 3) - 0.5) * 0.22 * (beside - 0.5)
    const isFirst = along < line
    edgeM = Math.min(edgeM, Math.abs(along - line) * (isUpright ? width : height))
    const inner = isFirst ? along / line : (along - line) / (1 - line)
    const left = isFirst ? share : 1 - share
    if (isUpright) [right, width] = [inner, width * left]
    else [down, height] = [inner, height * left]
    seed = mix(seed * 2 + (isFirst ? 1 : 0))
  }
  return { kind: partOf(seed, 1), edgeM, isWide: width > height }
}
