import { area, curveBumpX, curveLinear, line } from 'd3-shape'
import type { AxisRange, ChartSeriesValues } from './chart_scale'

// Charts are drawn in percent of their width and height, and stretched to the available space. So the code doesn't have
// to measure them, even when the phone is rotated. Vertical positions count from the top.

export interface ChartPoint {
  readonly x: number
  readonly y: number
}

/** Distance of the first and last point from the edges, in percent of the width. Leaves room for their labels. */
const edge = 3

export function pointPositions(count: number): readonly number[] {
  const step = count > 1 ? (100 - 2 * edge) / (count - 1) : 0
  return Array.from({ length: count }, (_, at) => (count > 1 ? edge + step * at : 50))
}

export function barPositions(count: number): readonly number[] {
  return Array.from({ length: count }, (_, at) => ((at + 0.5) * 100) / count)
}

/** Vertical position of a value, in percent. In the middle if all values are the same. */
export function getVerticalPositionOfValue(value: number, { min, max }: AxisRange): number {
  return max > min ? (100 * (max - value)) / (max - min) : 50
}

/**
 * Splits a line where values are missing. A single value between gaps would be invisible, so it becomes a horizontal
 * line as wide as its period.
 */
export function splitChartLineAtGaps(
  values: ChartSeriesValues,
  positions: readonly number[],
  range: AxisRange,
): readonly ChartPoint[][] {
  const stretches: ChartPoint[][] = []
  for (const [at, x] of positions.entries()) {
    const value = values[at]
    if (value === undefined) continue
    if (at === 0 || values[at - 1] === undefined) stretches.push([])
    stretches.at(-1)?.push({ x, y: getVerticalPositionOfValue(value, range) })
  }
  const half = positions.length > 1 ? ((positions[1] ?? 0) - (positions[0] ?? 0)) / 2 : 50 - edge
  return stretches.map(spots => {
    const [only] = spots
    if (spots.length !== 1 || !only) return spots
    return [
      { x: Math.max(edge, only.x - half), y: only.y },
      { x: Math.min(100 - edge, only.x + half), y: only.y },
    ]
  })
}

export interface ChartLineSvgPaths {
  readonly line: string
  /** Outline of the area between the line and the horizontal axis. */
  readonly area: string
}

export function createChartLineSvgPaths(
  stretches: readonly (readonly ChartPoint[])[],
  shape: 'smooth' | 'straight' = 'smooth',
): ChartLineSvgPaths {
  const curve = shape === 'smooth' ? curveBumpX : curveLinear
  const drawLine = line<ChartPoint>(
    spot => spot.x,
    spot => spot.y,
  )
    .curve(curve)
    .digits(2)
  const drawArea = area<ChartPoint>(
    spot => spot.x,
    100,
    spot => spot.y,
  )
    .curve(curve)
    .digits(2)
  return { line: stretches.map(each => drawLine(each)).join(''), area: stretches.map(each => drawArea(each)).join('') }
}

/** Interpolates between two colors in the format "#rrggbb". */
export function mixColors(low: string, high: string, share: number): string {
  const channels = [1, 3, 5].map(at => {
    const [from, to] = [low, high].map(color => Number.parseInt(color.slice(at, at + 2), 16)) as [number, number]
    return Math.round(from + (to - from) * share)
  })
  return `rgb(${channels.join(' ')})`
}

/** Vertical position of the smooth line through `spots` at `x`. Undefined outside the line. */
export function getVerticalPositionOnCurve(spots: readonly ChartPoint[], x: number): number | undefined {
  const next = spots.findIndex(spot => spot.x >= x)
  const to = spots[next]
  const from = spots[next - 1]
  if (!to) return undefined
  if (!from) return to.x === x ? to.y : undefined
  // `x` doesn't grow evenly along the Bézier curve, so bisection finds the position on the curve.
  let low = 0
  let high = 1
  for (let step = 0; step < 12; step++) {
    const middle = (low + high) / 2
    const share = 1.5 * middle * (1 - middle) + middle ** 3
    if (share < (x - from.x) / (to.x - from.x)) low = middle
    else high = middle
  }
  return from.y + (to.y - from.y) * low ** 2 * (3 - 2 * low)
}
