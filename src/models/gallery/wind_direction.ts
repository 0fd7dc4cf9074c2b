/** Compass directions for wind, with their ranges in degrees, including both ends. */
const sectors = {
  north: { from: 349, to: 11 },
  northNorthEast: { from: 12, to: 33 },
  northeast: { from: 34, to: 56 },
  eastNorthEast: { from: 57, to: 78 },
  east: { from: 79, to: 101 },
  eastSouthEast: { from: 102, to: 123 },
  southeast: { from: 124, to: 146 },
  southSouthEast: { from: 147, to: 168 },
  south: { from: 169, to: 191 },
  southSouthWest: { from: 192, to: 213 },
  southwest: { from: 214, to: 236 },
  westSouthWest: { from: 237, to: 258 },
  west: { from: 259, to: 281 },
  westNorthWest: { from: 282, to: 303 },
  northwest: { from: 304, to: 326 },
  northNorthWest: { from: 327, to: 348 },
} as const

export type WindDirection = keyof typeof sectors

/** All wind directions, clockwise from north. */
export const windDirectionValues = Object.keys(sectors) as readonly WindDirection[]

export interface WindDirectionRangeModel {
  readonly from: number
  readonly to: number
}

export function windDirectionFromDegrees(degrees: number): WindDirection {
  // Ranges are in whole degrees, so round down: 33.5 belongs to the range that ends with 33.
  const whole = Math.floor(degrees)
  return (
    windDirectionValues.find(direction => whole >= sectors[direction].from && whole <= sectors[direction].to) ?? 'north'
  )
}

/** Merges adjacent directions into ranges of degrees. A range across north is split at 0/360 degrees. */
export function windDirectionRanges(chosen: readonly WindDirection[]): WindDirectionRangeModel[] {
  const ranges: { from: number; to: number }[] = []
  let open: { from: number; to: number } | undefined
  for (const direction of windDirectionValues) {
    const { from, to } = sectors[direction]
    if (!chosen.includes(direction)) open = undefined
    else if (open) open.to = to
    else {
      open = { from: direction === 'north' ? 0 : from, to }
      ranges.push(open)
    }
  }
  // North also includes the last degrees before 360. Add them to the last range, or as a separate range.
  if (chosen.includes('north')) {
    if (open) open.to = 360
    else ranges.push({ from: sectors.north.from, to: 360 })
  }
  return ranges
}
