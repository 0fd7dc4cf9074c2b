import { noise } from '../pictures/random'
import {
  eastBend,
  edgeDistance,
  type Field,
  fieldAt,
  heightAt,
  roadDistance,
  southBend,
  streamAt,
  streamReach,
  trailAt,
  wildWoodsAt,
  woodsFor,
} from './ground'
import { type Color, clear, paint, type Sampled, sampled, shade, sunlight } from './pictures'
import { gridOf, nearness, type Tile } from './places'

interface Season {
  readonly leaves: Color
  /** The colors that fields can have. The first ones are used for most fields. */
  readonly crops: readonly Color[]
  readonly snow: number
}

const pines: Color = [40, 56, 38, 255]
const summer: Season = {
  leaves: [56, 74, 42, 255],
  crops: [
    [112, 122, 72, 255],
    [124, 128, 80, 255],
    [100, 114, 64, 255],
    [146, 138, 96, 255],
    [88, 108, 58, 255],
    [160, 146, 112, 255],
  ],
  snow: 0,
}
const seasons: readonly Season[] = [
  {
    leaves: [88, 80, 68, 255],
    crops: [
      [140, 130, 102, 255],
      [128, 120, 94, 255],
      [118, 108, 86, 255],
    ],
    snow: 0.4,
  },
  {
    leaves: [78, 92, 54, 255],
    crops: [
      [108, 130, 70, 255],
      [118, 134, 78, 255],
      [98, 122, 62, 255],
      [130, 114, 84, 255],
    ],
    snow: 0,
  },
  summer,
  {
    leaves: [104, 84, 50, 255],
    crops: [
      [136, 126, 82, 255],
      [122, 118, 74, 255],
      [146, 130, 92, 255],
      [120, 98, 72, 255],
    ],
    snow: 0,
  },
]
/** Returns the season of a month. December, January and February are winter. */
const seasonOf = (month: number) => seasons[Math.floor((month % 12) / 3)] ?? summer

const clamp = (share: number) => Math.max(0, Math.min(1, share))
function mix(color: Color, other: Color, share: number): Color {
  if (share <= 0) return color
  const [red, green, blue, opacity] = color
  return [red + (other[0] - red) * share, green + (other[1] - green) * share, blue + (other[2] - blue) * share, opacity]
}

const water: Color = [44, 58, 56, 255]
const gravel: Color = [172, 162, 142, 255]
const path: Color = [134, 122, 94, 255]
const snowWhite: Color = [235, 235, 235, 255]

/**
 * Draws a satellite image of woods, fields, water, trails and roads. Details that are smaller than a pixel only
 * change the pixel's color a little.
 */
export function satellitePicture(tile: Tile, month = 7): Promise<Buffer> {
  const { leaves, crops, snow } = seasonOf(month)
  const { step } = gridOf(tile, 256)
  const near = sampled(tile, 256, (x, y) => nearness({ x, y }), 1000)
  const height = sampled(tile, 256, heightAt)
  const woods = sampled(tile, 256, wildWoodsAt)
  const stream = sampled(tile, 256, streamAt)
  const reach = sampled(tile, 256, streamReach, 100)
  const trail = sampled(tile, 256, trailAt, 60)
  const toEast = sampled(tile, 256, eastBend, 200)
  const toSouth = sampled(tile, 256, southBend, 200)
  const patches = sampled(tile, 256, (x, y) => noise(x / 420, y / 420 + 60, 3) - 0.5, 40)
  const grainOf = grainFor(tile)
  const variety = 1 / (1 + step / 120)

  /** Returns the color of a field, and whether it's surrounded by a hedge. */
  const lookOf = ({ use }: Field) => ({
    crop: shade(crops[Math.floor(use * use * crops.length)] ?? leaves, (((use * 41) % 1) * 0.2 - 0.1) * variety),
    hasHedge: use % 0.1 < 0.06,
  })
  let field = fieldAt(0, 0)
  let look = lookOf(field)
  return paint(tile, 256, (x, y, column, row) => {
    const opacity = near(column, row) * 255
    if (opacity === 0) return clear
    const streamM = Math.abs(stream(column, row))
    const light = sunlight(height, step, column, row) * 0.4
    const flooded = streamM > 120 + step ? 0 : clamp((reach(column, row) - streamM) / step + 0.5)
    if (flooded === 1) return [water[0], water[1], water[2], opacity]

    const east = x + toEast(column, row)
    const south = y + toSouth(column, row)
    // Try the previous pixel's field first, since neighboring pixels are usually in the same field.
    let edgeM = edgeDistance(field, east, south)
    if (edgeM < 0) {
      field = fieldAt(east, south)
      look = lookOf(field)
      edgeM = edgeDistance(field, east, south)
    }
    const grain = grainOf(column, row, x, y)
    const patch = patches(column, row)
    const wooded = clamp(0.5 + (woodsFor(woods(column, row), streamM, field) + grain * 0.012) / (step * 0.0006))
    const hedge = look.hasHedge ? clamp((7 + patch * 40 + grain * 14 - edgeM) / step + 0.5) * 0.8 : 0
    const trees = Math.max(wooded, hedge)

    let ground = leaves
    if (trees > 0) ground = shade(mix(leaves, pines, clamp(0.42 + patch * 3)), light + grain * 0.9)
    if (trees < 1) {
      const growth = (patch * 0.5 + grain * 0.16) * variety
      ground = mix(shade(look.crop, light + growth), ground, trees)
    }
    ground = mix(ground, snowWhite, snow * (1 - trees * 0.65))
    if (step < 8) ground = mix(ground, path, clamp((2.5 - distanceTo(trail, step, column, row)) / step + 0.5) * 0.8)
    const road = clamp((6 - roadDistance(east, south)) / step + 0.5) * Math.min(1, 12 / step)
    const [red, green, blue] = mix(mix(ground, gravel, road * 0.85), water, flooded)
    return [red, green, blue, opacity]
  })
}

/** Returns the texture of treetops. In detailed tiles, each treetop is lit from one side. */
function grainFor(tile: Tile): (column: number, row: number, x: number, y: number) => number {
  const { step } = gridOf(tile, 256)
  if (step > 60) return () => 0
  const detail = 1 / (1 + step / 14)
  if (step > 3) return (_column, _row, x, y) => (noise(x / 9, y / 9, 1) - 0.5) * detail
  const crowns = sampled(tile, 256, (x, y) => noise(x / 13, y / 13, 2) - 0.5, 3)
  const offset = Math.round(5 / step)
  return (column, row) => {
    const crown = crowns(column, row)
    return crown * 0.5 + (crown - crowns(column + offset, row + offset)) * 0.6
  }
}

/** Estimates the distance in meters to the nearest place where a function is 0. */
function distanceTo(field: Sampled, step: number, column: number, row: number): number {
  const here = field(column, row)
  if (Math.abs(here) > 0.02) return 100
  const slope = Math.hypot(field(column + 1, row) - here, field(column, row + 1) - here) / step
  return Math.abs(here) / Math.max(slope, 0.00002)
}
