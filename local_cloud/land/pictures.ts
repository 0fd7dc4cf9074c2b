import { noise } from '../pictures/random'
import { heightAt } from './ground'
import { gridOf, nearness, type Tile } from './places'
import { toPng } from './png'

/** Red, green, blue and opacity, 0 to 255 each. */
export type Color = readonly [number, number, number, number]
type Paint = (x: number, y: number, column: number, row: number) => Color

export const clear: Color = [0, 0, 0, 0]

export async function paint(tile: Tile, size: number, colorAt: Paint): Promise<Buffer> {
  const { left, top, step } = gridOf(tile, size)
  const pixels = new Uint8Array(size * size * 4)
  for (let row = 0; row < size; row += 1) {
    for (let column = 0; column < size; column += 1) {
      const color = colorAt(left + column * step, top + row * step, column, row)
      const at = (row * size + column) * 4
      for (let part = 0; part < 4; part += 1) pixels[at + part] = color[part] ?? 0
    }
  }
  return toPng(pixels, size, size)
}

export type Sampled = (column: number, row: number) => number

/**
 * The values of a map tile are also calculated for a strip of this width, in meters, beyond its lower and right edge.
 * `sunlight` needs these values, because it compares each place with a neighboring one.
 */
const beyondM = 24

/**
 * Calculates the values of a smooth function only every `gapM` meters and interpolates the rest, which is much faster.
 */
export function sampled(tile: Tile, size: number, field: (x: number, y: number) => number, gapM = 24): Sampled {
  const { left: west, top: north, step } = gridOf(tile, size)
  const gap = Math.max(2, Math.min(16, Math.floor(gapM / step)))
  const width = Math.ceil((size + beyondM / step) / gap) + 3
  const values = Float64Array.from({ length: width * width }, (_, index) =>
    field(west + (index % width) * gap * step, north + Math.floor(index / width) * gap * step),
  )
  return (column, row) => {
    const [left, top] = [Math.floor(column / gap), Math.floor(row / gap)]
    const [u, v] = [column / gap - left, row / gap - top]
    const at = top * width + left
    const upper = (values[at] ?? 0) * (1 - u) + (values[at + 1] ?? 0) * u
    const lower = (values[at + width] ?? 0) * (1 - u) + (values[at + width + 1] ?? 0) * u
    return upper * (1 - v) + lower * v
  }
}

/** Returns how a slope is lit, from -1 in the shade to 1 in the sun. */
export function sunlight(height: Sampled, stepM: number, column: number, row: number): number {
  const reach = Math.max(1, Math.round(20 / stepM))
  const slope = (height(column + reach, row + reach) - height(column, row)) / (reach * stepM)
  return Math.max(-1, Math.min(1, slope * 3))
}

export function shade([red, green, blue, opacity]: Color, light: number): Color {
  return [lit(red, light), lit(green, light), lit(blue, light), opacity]
}

const lit = (part: number, light: number) => Math.max(0, Math.min(255, part * (1 + light)))

/** Draws heights encoded as colors, which the map converts back into meters. */
export function terrainPicture(tile: Tile): Promise<Buffer> {
  const height = sampled(tile, 512, (x, y) => heightAt(x, y) * nearness({ x, y }))
  return paint(tile, 512, (_x, _y, column, row) => {
    const tenths = Math.round((height(column, row) + 10_000) * 10)
    return [tenths >> 16, (tenths >> 8) & 255, tenths & 255, 255]
  })
}

/** Draws the ground without trees, lit from one side. */
export function lidarPicture(tile: Tile): Promise<Buffer> {
  const { step } = gridOf(tile, 256)
  const height = sampled(tile, 256, heightAt)
  const near = sampled(tile, 256, (x, y) => nearness({ x, y }))
  return paint(tile, 256, (x, y, column, row) => {
    const gray = 150 + sunlight(height, step, column, row) * 95 + (noise(x / 30, y / 30, 2) - 0.5) * 18
    return [gray, gray, gray, near(column, row) * 255]
  })
}

/** Draws contour lines, every fifth one stronger. */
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
