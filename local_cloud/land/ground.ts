import { noise } from '../pictures/random'

// The lie of the land, the same at every start. All of it comes from smooth noise over metres of the flat map.

/** 0 along the middle of a stream. */
export const streamAt = (x: number, y: number) => (noise(x / 5200, y / 5200 + 40, 4) - 0.5) * 5200
const streamDistance = (x: number, y: number) => Math.abs(streamAt(x, y))

/** Metres above the sea. Streams run in valleys. */
export function heightAt(x: number, y: number, octaves = 6): number {
  const hills = noise(x / 4200 + 7, y / 4200, octaves)
  const away = Math.min(1, streamDistance(x, y) / 1200)
  return 180 + hills * 260 * (0.35 + 0.65 * away * away * (3 - 2 * away))
}

/** Metres from the middle of a stream to its bank. Where they are many, it is a pond. */
export const streamReach = (x: number, y: number) => 10 + 240 * Math.max(0, noise(x / 1500, y / 1500 + 80, 2) - 0.62)
/** Above 0 is water. */
export const waterAt = (x: number, y: number) => streamReach(x, y) - streamDistance(x, y)

/** Where woods would grow without people, above 0. */
export const wildWoodsAt = (x: number, y: number, octaves = 5) => noise(x / 2600 + 20, y / 2600, octaves) - 0.47
/** They keep to the streams, and end at the edges of fields: here one was cleared, there one was given up. */
export const woodsFor = (wild: number, streamM: number, { use }: Field) =>
  wild + Math.max(0, 1 - streamM / 170) * 0.12 + (use - 0.5) * 0.1

/** Above 0 are woods. */
export function woodsAt(x: number, y: number, octaves?: number): number {
  const field = fieldAt(x + eastBend(x, y), y + southBend(x, y))
  return woodsFor(wildWoodsAt(x, y, octaves), streamDistance(x, y), field)
}

/** 0 on a trail. */
export const trailAt = (x: number, y: number) => noise(x / 1700, y / 1700 + 200, 3) - 0.52

/**
 * The old survey parted the land into square miles. Its lines give way to hills: these are the metres between a place
 * and where it would lie in a perfect grid.
 */
export const eastBend = (x: number, y: number) => (noise(x / 2900, y / 2300 + 300, 2) - 0.5) * 520
export const southBend = (x: number, y: number) => (noise(x / 2300, y / 2900 + 400, 2) - 0.5) * 520

export const mileM = 1950
const parcelM = mileM / 2

/** Where two lines of the survey cross. */
export function crossingAt(column: number, row: number): { readonly x: number; readonly y: number } {
  const [east, south] = [column * mileM, row * mileM]
  let [x, y] = [east, south]
  for (let nearer = 0; nearer < 6; nearer += 1) [x, y] = [east - eastBend(x, y), south - southBend(x, y)]
  return { x, y }
}

/** Roads follow the survey from crossing to crossing, but not everywhere. */
export const isRoadToEast = (column: number, row: number) => noise(column, row + 500, 1) < 0.62
export const isRoadToSouth = (column: number, row: number) => noise(column, row + 900, 1) < 0.62

/** Metres to the next road from a place in the survey's grid. */
export function roadDistance(east: number, south: number): number {
  const [column, row] = [Math.round(east / mileM), Math.round(south / mileM)]
  const toEast = Math.abs(south - row * mileM)
  const toSouth = Math.abs(east - column * mileM)
  return Math.min(
    toEast < 100 && isRoadToEast(Math.floor(east / mileM), row) ? toEast : 100,
    toSouth < 100 && isRoadToSouth(column, Math.floor(south / mileM)) ? toSouth : 100,
  )
}

/** In the survey's grid. */
export interface Field {
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
  /** Between 0 and 1, for what is done with it. */
  readonly use: number
}

/** The field at a place in the survey's grid. Owners have parted their land again and again. */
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

/** Metres to the next edge of a field, less than 0 outside. */
export const edgeDistance = ({ left, right, top, bottom }: Field, east: number, south: number) =>
  Math.min(east - left, right - east, south - top, bottom - south)
