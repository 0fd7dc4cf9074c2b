import RBush from 'rbush'
import type { LocationCoordinates } from '../../models/location_coordinates'

interface Area {
  readonly zIndex: number
  readonly points: readonly (readonly LocationCoordinates[])[]
}

interface Placed {
  readonly minX: number
  readonly minY: number
  readonly maxX: number
  readonly maxY: number
  readonly level: number
}

/**
 * Assigns a level to each area. Higher levels are drawn on top. Areas of the same level share their map layers, so
 * areas that may overlap get different levels.
 */
export function assignAreaStackingLevels<T extends Area>(areas: readonly T[]): Map<T, number> {
  const placed = new RBush<Placed>()
  const sorted = areas.toSorted((a, b) => a.zIndex - b.zIndex)
  return new Map(
    sorted.map(area => {
      const box = boxOf(area)
      const level = placed.search(box).reduce((highest, below) => Math.max(highest, below.level + 1), 0)
      placed.insert({ ...box, level })
      return [area, level]
    }),
  )
}

function boxOf({ points: [outline = []] }: Area) {
  const lons = outline.map(({ lon }) => lon)
  const lats = outline.map(({ lat }) => lat)
  return { minX: Math.min(...lons), maxX: Math.max(...lons), minY: Math.min(...lats), maxY: Math.max(...lats) }
}
