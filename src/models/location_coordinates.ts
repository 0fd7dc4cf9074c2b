import * as z from 'zod/mini'

/** A place on the map, in degrees. */
export const LocationCoordinates = z.object({ lon: z.number(), lat: z.number() })
export type LocationCoordinates = z.infer<typeof LocationCoordinates>

/** Four decimals are some ten metres: positions of one device that are nearer than that are the same place. */
export function isSamePlace(a: LocationCoordinates, b: LocationCoordinates, decimals = 4): boolean {
  const factor = 10 ** decimals
  const isSame = (one: number, other: number) => Math.round(one * factor) === Math.round(other * factor)
  return isSame(a.lat, b.lat) && isSame(a.lon, b.lon)
}
