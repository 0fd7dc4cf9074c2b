/** A place on the map, in degrees. */
export interface LocationCoordinates {
  readonly lon: number
  readonly lat: number
}

/** Equal when both are the same after rounding. Four decimals are about ten metres. */
export function isSameAs(a: LocationCoordinates, b: LocationCoordinates, decimals = 4): boolean {
  const rounded = (degrees: number) => Math.round(degrees * 10 ** decimals)
  return rounded(a.lon) === rounded(b.lon) && rounded(a.lat) === rounded(b.lat)
}

/** Whether a map can show it. A place beyond the date line may count on from 180. */
export const isOnEarth = ({ lon, lat }: LocationCoordinates) => Math.abs(lon) <= 360 && Math.abs(lat) <= 90

export const metersPerDegree = 111_195

/** As the crow flies; good for the ways that somebody walks. */
export function metersBetween(a: LocationCoordinates, b: LocationCoordinates): number {
  const east = (a.lon - b.lon) * Math.cos(((a.lat + b.lat) / 2) * (Math.PI / 180))
  return Math.hypot(east, a.lat - b.lat) * metersPerDegree
}

/** Devices that nobody has placed on the map yet stand here, in the middle of Texas. */
export const defaultPlace: LocationCoordinates = { lon: -100, lat: 32 }
const nowhere: LocationCoordinates = { lon: 0, lat: 0 }

/** A device that does stand there is put a hand's breadth beside it: else it would count as one without a place. */
export const besideDefaultPlace = (place: LocationCoordinates): LocationCoordinates =>
  isSameAs(place, defaultPlace, 6) ? { ...place, lat: place.lat - 0.000_001 } : place

interface Placed {
  readonly lon?: number | undefined
  readonly lat?: number | undefined
}

const coordinatesOf = ({ lon, lat }: Placed): LocationCoordinates | undefined =>
  lon === undefined || lat === undefined ? undefined : { lon, lat }

/** Whether somebody has placed the device. */
export function hasValidLocation(device: Placed): boolean {
  const coordinates = coordinatesOf(device)
  return coordinates !== undefined && !isSameAs(coordinates, defaultPlace, 6) && !isSameAs(coordinates, nowhere, 5)
}
