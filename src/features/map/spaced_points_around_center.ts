import { type LocationCoordinates, metersPerDegree } from '../../models/location_coordinates'

/**
 * The golden angle, in radians. If each point is turned by this angle from the previous one, the points are spread
 * evenly.
 */
const goldenAngle = Math.PI * (3 - Math.sqrt(5))

/** Returns `count` points around a center, at least `spacingM` meters from each other. */
export function getSpacedPointsAroundCenter(
  { lat, lon }: LocationCoordinates,
  count: number,
  spacingM: number,
): readonly LocationCoordinates[] {
  const perDegreeEast = metersPerDegree * Math.cos((lat * Math.PI) / 180)
  return Array.from({ length: count }, (_, at) => {
    const radius = spacingM * Math.sqrt(at)
    return {
      lat: lat + (radius * Math.cos(at * goldenAngle)) / metersPerDegree,
      lon: lon + (radius * Math.sin(at * goldenAngle)) / perDegreeEast,
    }
  })
}
