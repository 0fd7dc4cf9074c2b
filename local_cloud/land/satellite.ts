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
import { type Colour, clear, paint, type Sampled, sampled, shade, sunlight } from './pictures'
import { gridOf, nearness, type Tile } from './places'

interface Season {
  readonly leaves: Colour
  /** Pastures first: they are the most. */
  readonly crops: readonly Colour[]
  readonly snow: number
}

const pines: Colour = [40, 56, 38, 255]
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
/** December belongs to the winter that goes on in January. */
const seasonOf = (month: number) => seasons[Math.floor((month % 12) / 3)] ?? summer

const within = (share: number) => Math.max(0, Math.min(1, share))
function mixed(colour: Colour, other: Colour, share: number): Colour {
  if (share <= 0) return colour
  const [red, green, blue, opacity] = colour
  return [red + (other[0] - red) * share, green + (other[1] - green) * share, blue + (other[2] - blue) * share, opacity]
}

const water: Colour = [44, 58, 56, 255]
const gravel: Colour = [172, 162, 142, 255]
const path: Colour = [134, 122, 94, 255]
const snowWhite: Colour = [235, 235, 235, 255]

/** From above: woods, worked fields, water, trails and roads. What is smaller than a pixel only tints it. */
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

  /** What stands in a field, and whether trees do around it. */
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
    const flooded = streamM > 120 + step ? 0 : within((reach(column, row) - streamM) / step + 0.5)
    if (flooded === 1) return [water[0], water[1], water[2], opacity]

    const east = x + toEast(column, row)
    const south = y + toSouth(column, row)
    // The next pixel mostly lies in the same field.
    let edgeM = edgeDistance(field, east, south)
    if (edgeM < 0) {
      field = fieldAt(east, south)
      look = lookOf(field)
      edgeM = edgeDistance(field, east, south)
    }
    const grain = grainOf(column, row, x, y)
    const patch = patches(column, row)
    const wooded = within(0.5 + (woodsFor(woods(column, row), streamM, field) + grain * 0.012) / (step * 0.0006))
    const hedge = look.hasHedge ? within((7 + patch * 40 + grain * 14 - edgeM) / step + 0.5) * 0.8 : 0
    const trees = Math.max(wooded, hedge)

    let ground = leaves
    if (trees > 0) ground = shade(mixed(leaves, pines, within(0.42 + patch * 3)), light + grain * 0.9)
    if (trees < 1) {
      const growth = (patch * 0.5 + grain * 0.16) * variety
      ground = mixed(shade(look.crop, light + growth), ground, trees)
    }
    ground = mixed(ground, snowWhite, snow * (1 - trees * 0.65))
    if (step < 8) ground = mixed(ground, path, within((2.5 - distanceTo(trail, step, column, row)) / step + 0.5) * 0.8)
    const road = within((6 - roadDistance(east, south)) / step + 0.5) * Math.min(1, 12 / step)
    const [red, green, blue] = mixed(mixed(ground, gravel, road * 0.85), water, flooded)
    return [red, green, blue, opacity]
  })
}

/** Crowns of trees, lit from one side when one sees them singly. */
function grainFor(tile: Tile): (column: number, row: number, x: number, y: number) => number {
  const { step } = gridOf(tile, 256)
  if (step > 60) return () => 0
  const detail = 1 / (1 + step / 14)
  if (step > 3) return (_column, _row, x, y) => (noise(x / 9, y / 9, 1) - 0.5) * detail
  const crowns = sampled(tile, 256, (x, y) => noise(x / 13, y / 13, 2) - 0.5, 3)
  const away = Math.round(5 / step)
  return (column, row) => {
    const crown = crowns(column, row)
    return crown * 0.5 + (crown - crowns(column + away, row + away)) * 0.6
  }
}

/** Metres to where a field is 0. */
function distanceTo(field: Sampled, step: number, column: number, row: number): number {
  const here = field(column, row)
  if (Math.abs(here) > 0.02) return 100
  const slope = Math.hypot(field(column + 1, row) - here, field(column, row + 1) - here) / step
  return Math.abs(here) / Math.max(slope, 0.00002)
}
