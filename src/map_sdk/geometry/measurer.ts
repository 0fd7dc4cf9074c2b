import { area as areaOf, booleanPointInPolygon, distance, kinks, polygon as toPolygon, unkinkPolygon } from '@turf/turf'
import type { MultiPolygon, Polygon, Position } from 'geojson'
import type { LocationCoordinates } from '../../models/location_coordinates'

/** The first ring is the outline, the others are holes. */
export type Rings = readonly (readonly LocationCoordinates[])[]

export const positionOf = ({ lon, lat }: LocationCoordinates): Position => [lon, lat]

/** Closed, as GeoJSON wants it. */
function closedRing(ring: readonly LocationCoordinates[]): Position[] {
  const positions = ring.map(positionOf)
  const [first, last] = [positions[0], positions.at(-1)]
  const isClosed = first?.[0] === last?.[0] && first?.[1] === last?.[1]
  return first && !isClosed ? [...positions, first] : positions
}

const toGeoJsonPolygon = (rings: Rings): Polygon => ({ type: 'Polygon', coordinates: rings.map(closedRing) })

/**
 * To be filled. The engine leaves out an outline whose halves are as large and turn against each other, as in an eight: so
 * one that crosses itself is taken apart.
 */
export function toGeoJsonArea(rings: Rings): Polygon | MultiPolygon {
  const whole = toGeoJsonPolygon(rings)
  const [outline, ...holes] = rings
  if (!outline || holes.length > 0 || !isSelfCrossing(outline)) return whole
  try {
    const parts = unkinkPolygon(toPolygon(whole.coordinates)).features
    return { type: 'MultiPolygon', coordinates: parts.map(({ geometry }) => geometry.coordinates) }
  } catch {
    return whole
  }
}

/** In square metres. Parts of an outline that crosses itself all count; holes are taken off. */
export function polygonArea([outline, ...holes]: Rings): number {
  if (!outline || outline.length < 3) return 0
  return Math.max(0, ringArea(outline) - holes.reduce((sum, hole) => sum + ringArea(hole), 0))
}

function ringArea(ring: readonly LocationCoordinates[]): number {
  const positions = closedRing(ring)
  if (positions.length < 4) return 0
  const shape = toPolygon([positions])
  try {
    if (kinks(shape).features.length === 0) return areaOf(shape)
    return unkinkPolygon(shape).features.reduce((sum, part) => sum + areaOf(part), 0)
  } catch {
    // Such as an outline that visits a corner twice, which can't be taken apart.
    return areaOf(shape)
  }
}

/** In metres. */
export function lineLength(points: readonly LocationCoordinates[]): number {
  return points
    .slice(1)
    .reduce((sum, point, index) => sum + distance(positionOf(points[index] ?? point), positionOf(point), metres), 0)
}

const metres = { units: 'meters' } as const

export function isSelfCrossing(ring: readonly LocationCoordinates[]): boolean {
  const positions = closedRing(ring)
  // Three corners can't cross.
  if (positions.length < 5) return false
  try {
    return kinks(toPolygon([positions])).features.length > 0
  } catch {
    return true
  }
}

/** A point on the outline counts as inside, one in a hole doesn't. */
export function containsPoint(rings: Rings, point: LocationCoordinates): boolean {
  const closed = rings.map(closedRing).filter(({ length }) => length >= 4)
  return closed.length > 0 && booleanPointInPolygon(positionOf(point), toPolygon(closed))
}

/** Only their corners are looked at. */
export function holesInsideOuterRing([outline, ...holes]: Rings): boolean {
  if (!outline || outline.length < 3) return false
  return holes.every(hole => hole.every(corner => containsPoint([outline], corner)))
}
