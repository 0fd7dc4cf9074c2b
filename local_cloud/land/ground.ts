import { noise } from '../pictures/random'

// Generates the terrain for maps: hills, streams, woods, trails, roads and fields. It's calculated from smooth noise,
// and the same at every start. `x` and `y` are meters on the flat map, see `Spot`.

/** Returns 0 in the middle of a stream, and a higher or lower number away from it. */
export const streamAt = (x: number, y: number) => (noise(x / 5200, y / 5200 + 40, 4) - 0.5) * 5200
const streamDistance = (x: number, y: number) => Math.abs(streamAt(x, y))

/** Returns the height above sea level in meters. Streams run in valleys. */
export function heightAt(x: number, y: number, octaves = 6): number {
  const hills = noise(x / 4200 + 7, y / 4200, octaves)
  const away = Math.min(1, streamDistance(x, y) / 1200)
  return 180 + hills * 260 * (0.35 + 0.65 * away * away * (3 - 2 * away))
}

/**
 * Returns the distance from the middle of a stream to its bank in meters. In some places, the distance is so large that
 * the stream forms a pond.
 */
export const streamReach = (x: number, y: number) => 10 + 240 * Math.max(0, noise(x / 1500, y / 1500 + 80, 2) - 0.62)
/** Returns a positive number for a place in water, and a negative one for a place on land. */
export const waterAt = (x: number, y: number) => streamReach(x, y) - streamDistance(x, y)

/** Returns a positive number for a place where woods would grow if there were no streams and fields. */
export const wildWoodsAt = (x: number, y: number, octaves = 5) => noise(x / 2600 + 20, y / 2600, octaves) - 0.47
/**
 * Adds the effect of the nearest stream and field to `wild`, a result of `wildWoodsAt`. Woods follow streams, and
 * often end at the edge of a field.
 */
export const woodsFor = (wild: number, streamM: number, { use }: Field) =>
  wild + Math.max(0, 1 - streamM / 170) * 0.12 + (use - 0.5) * 0.1

/** Returns a positive number for a place in the woods, and a negative one for all others. */
export function woodsAt(x: number, y: number, octaves?: number): number {
  const field = fieldAt(x + eastBend(x, y), y + southBend(x, y))
  return woodsFor(wildWoodsAt(x, y, octaves), streamDistance(x, y), field)
}

/** Returns 0 on a trail, and a higher or lower number away from it. */
export const trailAt = (x: number, y: number) => noise(x / 1700, y / 1700 + 200, 3) - 0.52

/**
 * Roads and fields follow a grid of square miles, which is slightly distorted. These functions return how many meters a
 * place is away from its position in the perfect grid.
 */
export const eastBend = (x: number, y: number) => (noise(x / 2900, y / 2300 + 300, 2) - 0.5) * 520
export const southBend = (x: number, y: number) => (noise(x / 2300, y / 2900 + 400, 2) - 0.5) * 520

export const mileM = 1950
const parcelM = mileM / 2

/** Returns the place on the map where two lines of the grid cross. */
export function crossingAt(column: number, row: number): { readonly x: number; readonly y: number } {
  const [east, south] = [column * mileM, row * mileM]
  let [x, y] = [east, south]
  for (let nearer = 0; nearer < 6; nearer += 1) [x, y] = [east - eastBend(x, y), south - southBend(x, y)]
  return { x, y }
}

/** Whether a road leads from this crossing of the grid to the next one. */
export const isRoadToEast = (column: number, row: number) => noise(column, row + 500, 1) < 0.62
export const isRoadToSouth = (column: number, row: number) => noise(column, row + 900, 1) < 0.62

/** Returns the distance from a position in the grid to the nearest road in meters, at most 100. */
export function roadDistance(east: number, south: number): number {
  const [column, row] = [Math.round(east / mileM), Math.round(south / mileM)]
  const toEast = Math.abs(south - row * mileM)
  const toSouth = Math.abs(east - column * mileM)
  return Math.min(
    toEast < 100 && isRoadToEast(Math.floor(east / mileM), row) ? toEast : 100,
    toSouth < 100 && isRoadToSouth(column, Math.floor(south / mileM)) ? toSouth : 100,
  )
}

/** A farm field. Its edges are positions in meters. */
export interface Field {
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
  /** A number between 0 and 1 that determines what grows in the field. */
  readonly use: number
}

/**
 * Returns the field that contains a point. The land consists of square parcels, each cut up to three times, so that
 * the fields have different sizes.
 */
export function fieldAt(east: number, south: number): Field {
  let left = Math.floor(east / parcelM) * parcelM
  let top = Math.floor(south / parcelM) * parcelM
  let right = left + parcelM
  let bottom = top + parcelM
  let chance = noise(left / parcelM, top / parcelM, 1)
  for (let cut = 0; cut < 3 && chance > 0.12 + cut * 0.25; cut += 1) {
    const share = 0.3 + 0.4 * chance
    const isAcross = right - left > bottom - top
    const edge = isAcross ? left + (right - left) * share : top + (bottom - top) * share
    const isBeyond = (isAcross ? east : south) > edge
    if (isAcross && isBeyond) left = edge
    else if (isAcross) right = edge
    else if (isBeyond) top = edge
    else bottom = edge
    chance = (chance * 613.7 + (isBeyond ? 0.37 : 0.68)) % 1
  }
  return { left, right, top, bottom, use: (chance * 389.3) % 1 }
}

/** Returns the distance to the nearest edge of a field in meters, negative outside of it. */
export const edgeDistance = ({ left, right, top, bottom }: Field, east: number, south: number) =>
  Math.min(east - left, right - east, south - top, bottom - south)
