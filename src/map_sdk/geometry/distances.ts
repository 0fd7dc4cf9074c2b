import type { LocationCoordinates } from '../../models/location_coordinates'
import type { PolygonRings } from './measurer'

type ProjectedPoint = readonly [x: number, y: number]

const earthRadiusM = 6_378_137
const toRadians = (degrees: number) => (degrees * Math.PI) / 180

/**
 * Converts coordinates to meters in the Mercator projection. The closer to the poles, the shorter such a meter is on
 * the ground.
 */
function project({ lon, lat }: LocationCoordinates): ProjectedPoint {
  const latitude = toRadians(Math.min(85, Math.max(-85, lat)))
  return [toRadians(lon) * earthRadiusM, Math.log(Math.tan(Math.PI / 4 + latitude / 2)) * earthRadiusM]
}

/**
 * Returns the distance from a point to a line, in meters of the Mercator projection (see `project`). Infinite if the
 * line has fewer than two points.
 */
export function getMercatorDistanceToLine(point: LocationCoordinates, line: readonly LocationCoordinates[]): number {
  const from = project(point)
  const corners = line.map(project)
  return corners
    .slice(1)
    .reduce(
      (nearest, corner, index) => Math.min(nearest, distanceToSegment(from, corners[index] ?? corner, corner)),
      Number.POSITIVE_INFINITY,
    )
}

function distanceToSegment([px, py]: ProjectedPoint, [ax, ay]: ProjectedPoint, [bx, by]: ProjectedPoint): number {
  const [dx, dy] = [bx - ax, by - ay]
  const length2 = dx * dx + dy * dy
  const fraction = length2 === 0 ? 0 : Math.min(1, Math.max(0, ((px - ax) * dx + (py - ay) * dy) / length2))
  return Math.hypot(px - ax - fraction * dx, py - ay - fraction * dy)
}

/** Returns the distance to the nearest edge of an area's outline or holes, in projected meters. */
export function getMercatorDistanceToOutline(point: LocationCoordinates, rings: PolygonRings): number {
  return Math.min(...rings.map(ring => getMercatorDistanceToLine(point, [...ring, ...ring.slice(0, 1)])))
}

/** Returns how far from a line the user can tap to select it, in meters of the Mercator projection. */
export const getLineTapToleranceMeters = (zoom: number) => 2 * Math.exp(0.6 * (20 - zoom))

export const metersPerPixel = (latitude: number, zoom: number) =>
  (78_271.484 * Math.cos(toRadians(latitude))) / 2 ** zoom
