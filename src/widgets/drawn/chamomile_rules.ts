import { bearingOf, type Point } from './geometry'

/** Zones lie side by side, clockwise from the left. Three fill the upper half only. */
export const zoneDegrees = 60
export const firstZoneDegrees = -90

/** The zone under a finger; -1 where the camera doesn't look, nothing in the very middle. */
export function zoneAt(point: Point, count: number): number | undefined {
  const bearing = bearingOf(point)
  if (bearing === undefined) return undefined
  const fromFirst = (bearing - firstZoneDegrees) % 360
  if (count !== 3) return Math.floor((fromFirst * count) / 360)
  // The far edge of the last zone still belongs to it.
  return fromFirst > 180 ? -1 : Math.min(Math.floor(fromFirst / zoneDegrees), 2)
}
