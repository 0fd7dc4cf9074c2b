/** Coordinates in degrees. */
export interface LocationCoordinates {
  readonly lon: number
  readonly lat: number
}

/** Whether two places are equal after rounding. Four decimals are about ten meters. */
export function isSameAs(a: LocationCoordinates, b: LocationCoordinates, decimals = 4): boolean {
  const rounded = (degrees: number) => Math.round(degrees * 10 ** decimals)
  return rounded(a.lon) === rounded(b.lon) && rounded(a.lat) === rounded(b.lat)
}

/** Whether the coordinates are valid. Beyond the date line, longitudes may continue above 180. */
export const isValidCoordinatePair = ({ lon, lat }: LocationCoordinates) => Math.abs(lon) <= 360 && Math.abs(lat) <= 90

export const metersPerDegree = 111_195

/**
 * Distance between two places that are near each other. Treats the ground between them as flat, so the error grows with
 * the distance. Recorded walks use `getGreatCircleDistanceMeters` instead.
 */
export function getDistanceInMeters(a: LocationCoordinates, b: LocationCoordinates): number {
  const east = (a.lon - b.lon) * Math.cos(((a.lat + b.lat) / 2) * (Math.PI / 180))
  return Math.hypot(east, a.lat - b.lat) * metersPerDegree
}

/** The server's default location for devices that the user hasn't placed on the map yet. */
export const defaultDeviceCoordinates: LocationCoordinates = { lon: -100, lat: 32 }
const nowhere: LocationCoordinates = { lon: 0, lat: 0 }

/**
 * Moves a place by 10 cm if it is exactly the default place. Otherwise, a device there would seem not to have been
 * placed yet.
 */
export const moveAwayFromDefaultLocation = (place: LocationCoordinates): LocationCoordinates =>
  isSameAs(place, defaultDeviceCoordinates, 6) ? { ...place, lat: place.lat - 0.000_001 } : place

interface Placed {
  readonly lon?: number | undefined
  readonly lat?: number | undefined
}

const coordinatesOf = ({ lon, lat }: Placed): LocationCoordinates | undefined =>
  lon === undefined || lat === undefined ? undefined : { lon, lat }

/** Whether the device has been placed on the map. */
export function hasValidLocation(device: Placed): boolean {
  const coordinates = coordinatesOf(device)
  return (
    coordinates !== undefined &&
    !isSameAs(coordinates, defaultDeviceCoordinates, 6) &&
    !isSameAs(coordinates, nowhere, 5)
  )
}
