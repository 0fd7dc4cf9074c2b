import type { LocationCoordinates } from '../../models/location_coordinates'
import type { Rings } from './measurer'

type Plane = readonly [x: number, y: number]

const earthRadiusM = 6_378_137
const toRadians = (degrees: number) => (degrees * Math.PI) / 180

/** Metres on the flat map. They grow towards the poles, like all that is drawn on it. */
function project({ lon, lat }: LocationCoordinates): Plane {
  const latitude = toRadians(Math.min(85, Math.max(-85, lat)))
  return [toRadians(lon) * earthRadiusM, Math.log(Math.tan(Math.PI / 4 + latitude / 2)) * earthRadiusM]
}

/** From a point to the nearest place on a line; infinite for a line without length. */
export function distanceToLine(point: LocationCoordinates, line: readonly LocationCoordinates[]): number {
  const from = project(point)
  const corners = line.map(project)
  return corners
    .slice(1)
    .reduce(
      (nearest, corner, index) => Math.min(nearest, distanceToSegment(from, corners[index] ?? corner, corner)),
      Number.POSITIVE_INFINITY,
    )
}

function distanceToSegment([px, py]: Plane, [ax, ay]: Plane, [bx, by]: Plane): number {
  const [dx, dy] = [bx - ax, by - ay]
  const length2 = dx * dx + dy * dy
  const part = length2 === 0 ? 0 : Math.min(1, Math.max(0, ((px - ax) * dx + (py - ay) * dy) / length2))
  return Math.hypot(px - ax - part * dx, py - ay - part * dy)
}

/** From a point to the nearest edge, also of a hole. */
export function distanceToBorder(point: LocationCoordinates, rings: Rings): number {
  return Math.min(...rings.map(ring => distanceToLine(point, [...ring, ...ring.slice(0, 1)])))
}

/** How far from a line a finger may land, in metres on the flat map. */
export const lineToleranceM = (zoom: number) => 2 * Math.exp(0.6 * (20 - zoom))

/** Ground metres under a pixel. */
export const metersPerPixel = (latitude: number, zoom: number) =>
  (78_271.484 * Math.cos(toRadians(latitude))) / 2 ** zoom
