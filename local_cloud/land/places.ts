import { cabin, europe, type Place, ranch } from '../world/initial_devices'

/** A place on the flat world map (Web Mercator), in meters from the upper left corner. */
export interface Spot {
  readonly x: number
  readonly y: number
}

const worldM = 40_075_016.7

export function spotAt({ lon, lat }: { readonly lon: number; readonly lat: number }): Spot {
  const latitude = (lat * Math.PI) / 180
  const north = Math.log(Math.tan(Math.PI / 4 + latitude / 2)) / Math.PI
  return { x: (0.5 + lon / 360) * worldM, y: (0.5 - north / 2) * worldM }
}

export function lonLatOf({ x, y }: Spot): [lon: number, lat: number] {
  const lat = (Math.atan(Math.sinh(Math.PI * (1 - (2 * y) / worldM))) * 180) / Math.PI
  return [(x / worldM - 0.5) * 360, lat]
}

export interface Tile {
  readonly z: number
  readonly x: number
  readonly y: number
}

/** Returns a tile's upper left corner and the width of its pixels in meters. */
export function gridOf({ z, x, y }: Tile, pixels: number) {
  const tileM = worldM / 2 ** z
  return { left: x * tileM, top: y * tileM, step: tileM / pixels }
}

/** The location of the cameras in the app's demo mode. Cameras without a location are shown nearby. */
const demo: readonly Place[] = [{ latitude: 32.0115, longitude: -99.9931, devices: [] }]

/** The areas with devices. The local cloud has detailed maps only for these. */
export const estates = [
  { name: 'ranch', reachM: 9000, places: ranch },
  { name: 'cabin', reachM: 4500, places: cabin },
  { name: 'revier', reachM: 4500, places: europe },
  { name: 'demo', reachM: 4500, places: demo },
].map(({ places, ...estate }) => ({ ...estate, ...middleOf(places) }))

export type Estate = (typeof estates)[number]

function middleOf(places: readonly Place[]): Spot {
  const mean = (of: (place: Place) => number) => places.reduce((sum, place) => sum + of(place), 0) / places.length
  return spotAt({ lon: mean(({ longitude }) => longitude), lat: mean(({ latitude }) => latitude) })
}

export function nearestEstate({ x, y }: Spot): { readonly estate: Estate; readonly distanceM: number } {
  const distances = estates.map(estate => ({ estate, distanceM: Math.hypot(estate.x - x, estate.y - y) }))
  return distances.reduce((nearest, each) => (each.distanceM < nearest.distanceM ? each : nearest))
}

/** Returns how near a place is to an estate, which is an area with devices: 1 inside, falling to 0 at some distance. */
export function nearness({ x, y }: Spot): number {
  const distance = Math.min(...estates.map(each => Math.hypot(each.x - x, each.y - y) / each.reachM))
  return Math.max(0, Math.min(1, (4 - distance) / 1.5))
}
