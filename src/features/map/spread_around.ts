import { type LocationCoordinates, metersPerDegree } from '../../models/location_coordinates'

/** Turned by so much each time, no two stand behind each other. */
const turn = Math.PI * (3 - Math.sqrt(5))

/** So many places around one, each at least that far from the others. */
export function spreadAround(
  { lat, lon }: LocationCoordinates,
  count: number,
  apartM: number,
): readonly LocationCoordinates[] {
  const perDegreeEast = metersPerDegree * Math.cos((lat * Math.PI) / 180)
  return Array.from({ length: count }, (_, at) => {
    const reach = apartM * Math.sqrt(at)
    return {
      lat: lat + (reach * Math.cos(at * turn)) / metersPerDegree,
      lon: lon + (reach * Math.sin(at * turn)) / perDegreeEast,
    }
  })
}
