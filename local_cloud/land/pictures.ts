import { noise } from '../pictures/random'
import { driftEastAt, driftSouthAt, fieldAt, heightAt, roadDistance, trailAt, waterAt, woodsAt } from './ground'
import { gridOf, nearness, type Tile } from './places'
import { toPng } from './png'

/** Red, green, blue and opacity, 0 to 255 each. */
export type Colour = readonly [number, number, number, number]
type Paint = (x: number, y: number, column: number, row: number) => Colour

export const clear: Colour = [0, 0, 0, 0]

export async function paint(tile: Tile, size: number, colourAt: Paint): Promise<Buffer> {
  const { left, top, step } = gridOf(tile, size)
  const pixels = new Uint8Array(size * size * 4)
  for (let row = 0; row < size; row += 1) {
    for (let column = 0; column < size; column += 1) {
      const colour = colourAt(left + column * step, top + row * step, column, row)
      const at = (row * size + column) * 4
      for (let part = 0; part < 4; part += 1) pixels[at + part] = colour[part] ?? 0
    }
  }
  return toPng(pixels, size, size)
}

export type Sampled = (column: number, row: number) => number

/** Gentle shapes are worked out every few pixels and drawn smoothly in between, which is many times faster. */
export function sampled(tile: Tile, size: number, field: (x: number, y: number) => number): Sampled {
  const { left, top, step } = gridOf(tile, size)
  const gap = Math.max(2, Math.min(16, Math.floor(24 / step)))
  const width = Math.ceil(size / gap) + 2
  const values = Float64Array.from({ length: width * width }, (_, index) =>
    field(left + (index % width) * gap * step, top + Math.floor(index / width) * gap * step),
  )
  return (column, row) => {
    const [x, y] = [column / gap, row / gap]
    const [u, v] = [x % 1, y % 1]
    const at = Math.floor(y) * width + Math.floor(x)
    const upper = (values[at] ?? 0) * (1 - u) + (values[at + 1] ?? 0) * u
    const lower = (values[at + width] ?? 0) * (1 - u) + (values[at + width + 1] ?? 0) * u
    return upper * (1 - v) + lower * v
  }
}

/** From -1 in the shade to 1 in the sun. */
function sunlight(height: Sampled, stepM: number, column: number, row: number): number {
  const reach = Math.max(1, Math.round(20 / stepM))
  const slope = (height(column + reach, row + reach) - height(column, row)) / (reach * stepM)
  return Math.max(-1, Math.min(1, slope * 3))
}

function shade([red, green, blue, opacity]: Colour, light: number): Colour {
  return [lit(red, light), lit(green, light), lit(blue, light), opacity]
}

const lit = (part: number, light: number) => Math.max(0, Math.min(255, part * (1 + light)))
const blend = ([red, green, blue, opacity]: Colour, other: Colour, share: number): Colour => [
  red + (other[0] - red) * share,
  green + (other[1] - green) * share,
  blue + (other[2] - blue) * share,
  opacity,
]

/** Snow that lies so thick. */
const snowed = (part: number, snow: number) => part + (235 - part) * snow

const roadColour: Colour = [176, 168, 150, 255]

interface Season {
  readonly leaves: Colour
  readonly crops: readonly Colour[]
  readonly snow: number
}

const summer: Season = {
  leaves: [46, 68, 38, 255],
  crops: [
    [122, 132, 74, 255],
    [152, 143, 92, 255],
    [96, 120, 62, 255],
    [168, 152, 108, 255],
  ],
  snow: 0,
}
const seasons: readonly Season[] = [
  {
    leaves: [84, 78, 66, 255],
    crops: [
      [150, 138, 112, 255],
      [132, 122, 98, 255],
    ],
    snow: 0.55,
  },
  {
    leaves: [72, 84, 50, 255],
    crops: [
      [112, 138, 74, 255],
      [134, 122, 88, 255],
    ],
    snow: 0,
  },
  summer,
  {
    leaves: [112, 78, 42, 255],
    crops: [
      [160, 140, 92, 255],
      [128, 104, 74, 255],
    ],
    snow: 0,
  },
]
/** December belongs to the winter that goes on in January. */
const seasonOf = (month: number) => seasons[Math.floor((month % 12) / 3)] ?? summer

/** From above: woods, worked fields, water, trails and roads. */
export function satellitePicture(tile: Tile, month = 7): Promise<Buffer> {
  const { leaves, crops, snow } = seasonOf(month)
  const { step } = gridOf(tile, 256)
  const height = sampled(tile, 256, heightAt)
  const woods = sampled(tile, 256, woodsAt)
  const water = sampled(tile, 256, waterAt)
  const trail = sampled(tile, 256, trailAt)
  const road = sampled(tile, 256, roadDistance)
  const near = sampled(tile, 256, (x, y) => nearness({ x, y }))
  const driftEast = sampled(tile, 256, (_, y) => driftEastAt(y))
  const driftSouth = sampled(tile, 256, x => driftSouthAt(x))
  /** Worked in rows, with hedges around. */
  const fieldColour = (x: number, y: number, grain: number): Colour => {
    const { kind, edgeM, isWide } = fieldAt(x, y)
    const crop = crops[Math.floor(kind * 97) % crops.length] ?? leaves
    // From afar a hedge is less than a pixel.
    const hedge = Math.max(0, 1 - (edgeM + grain * 3) / Math.max(4, step * 0.7)) * Math.min(1, 6 / step)
    const rows = step < 2.5 ? Math.sin((isWide ? y : x) * 0.75) * 0.035 : 0
    const ground = shade(crop, ((kind * 31) % 1) * 0.16 - 0.08 + rows + grain * 0.22)
    return blend(ground, leaves, Math.min(1, hedge * (step < 4 ? 1.8 : 0.6)))
  }
  return paint(tile, 256, (x, y, column, row) => {
    const opacity = near(column, row) * 255
    if (opacity === 0) return clear
    if (water(column, row) > 0) return [38, 54, 58, opacity]
    // In between the nearest road may be another one, so what is close is looked at again.
    const isRoad = road(column, row) < 60 && roadDistance(x, y) < Math.max(5, step * 0.6)
    if (!isRoad && step < 8 && Math.abs(trail(column, row)) < 0.0016) return [142, 128, 98, opacity]
    const grain = noise(x / 9, y / 9, step < 1 ? 4 : 2) - 0.5
    const isWooded = woods(column, row) + grain * 0.01 > 0
    const ground = isWooded
      ? shade(leaves, grain * 1.1)
      : fieldColour(x - driftEast(column, row), y - driftSouth(column, row), grain)
    const sunny = shade(ground, sunlight(height, step, column, row) * 0.45)
    // From afar a road is narrower than a pixel.
    const [red, green, blue] = isRoad ? blend(sunny, roadColour, Math.min(1, 8 / step)) : sunny
    const white = isWooded ? snow * 0.35 : snow
    return [snowed(red, white), snowed(green, white), snowed(blue, white), opacity]
  })
}

/** Heights, as colours that the map turns back into metres. */
export function terrainPicture(tile: Tile): Promise<Buffer> {
  const height = sampled(tile, 512, (x, y) => heightAt(x, y) * nearness({ x, y }))
  return paint(tile, 512, (_x, _y, column, row) => {
    const tenths = Math.round((height(column, row) + 10_000) * 10)
    return [tenths >> 16, (tenths >> 8) & 255, tenths & 255, 255]
  })
}

/** Bare ground without trees, lit from one side. */
export function lidarPicture(tile: Tile): Promise<Buffer> {
  const { step } = gridOf(tile, 256)
  const height = sampled(tile, 256, heightAt)
  const near = sampled(tile, 256, (x, y) => nearness({ x, y }))
  return paint(tile, 256, (x, y, column, row) => {
    const grey = 150 + sunlight(height, step, column, row) * 95 + (noise(x / 30, y / 30, 2) - 0.5) * 18
    return [grey, grey, grey, near(column, row) * 255]
  })
}

/** Lines of equal height, every fifth one stronger. */
export function contourPicture(tile: Tile, intervalM: number): Promise<Buffer> {
  const height = sampled(tile, 512, heightAt)
  const near = sampled(tile, 512, (x, y) => nearness({ x, y }))
  const levelAt = (column: number, row: number) => Math.floor(height(column, row) / intervalM)
  return paint(tile, 512, (_x, _y, column, row) => {
    const level = levelAt(column, row)
    const [right, below] = [levelAt(column + 2, row), levelAt(column, row + 2)]
    if (near(column, row) === 0 || (right === level && below === level)) return clear
    return Math.max(level, right, below) % 5 === 0 ? [120, 72, 30, 255] : [150, 100, 55, 170]
  })
}
