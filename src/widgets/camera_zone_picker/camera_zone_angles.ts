import { getBearingFromOrigin, type Point } from '../graphical_controls/geometry'

/**
 * Width of a zone, which is one of the directions around a camera. The zones are arranged clockwise from the left. If
 * a camera has only three zones, they fill the upper half of the circle.
 */
export const rotationZoneWidthDegrees = 60
export const firstRotationZoneStartAngle = -90

/**
 * Returns the index of the zone at a point. Returns -1 where the camera can't look, and undefined in the exact
 * center.
 */
export function findRotationZoneIndexAtPoint(point: Point, count: number): number | undefined {
  const bearing = getBearingFromOrigin(point)
  if (bearing === undefined) return undefined
  const fromFirst = (bearing - firstRotationZoneStartAngle) % 360
  if (count !== 3) return Math.floor((fromFirst * count) / 360)
  // The three zones have the indexes 0 to 2. A point exactly on the end of the last zone still belongs to that zone.
  return fromFirst > 180 ? -1 : Math.min(Math.floor(fromFirst / rotationZoneWidthDegrees), 2)
}
