import { getBearingFromOrigin, type Point } from './geometry'

/** The zones are arranged clockwise from the left. Three zones fill only the upper half. */
export const cameraZoneWidthDegrees = 60
export const firstCameraZoneStartAngle = -90

/** Returns the zone at a point: -1 where the camera doesn't look, undefined in the exact center. */
export function findCameraZoneIndexAtPoint(point: Point, count: number): number | undefined {
  const bearing = getBearingFromOrigin(point)
  if (bearing === undefined) return undefined
  const fromFirst = (bearing - firstCameraZoneStartAngle) % 360
  if (count !== 3) return Math.floor((fromFirst * count) / 360)
  // A point exactly on the end of the last zone still belongs to that zone.
  return fromFirst > 180 ? -1 : Math.min(Math.floor(fromFirst / cameraZoneWidthDegrees), 2)
}
