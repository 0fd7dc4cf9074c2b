import type { MapToolModel } from '../../../../models/map_objects/map_tool_model'
import type { MarkerModel } from '../../../../models/map_objects/marker_model'

/** What an object is known by. One change seldom touches all of it. */
export interface Traits {
  /** Where it is, and when it was seen: hardly two have the same. */
  readonly place: string
  readonly time: string | undefined
  /** Many may have these: their kind gives a name to those without one. */
  readonly others: readonly (string | undefined)[]
}

const othersOf = ({ name, category, advancedInfo }: MarkerModel | MapToolModel): Traits['others'] => [
  name,
  category,
  advancedInfo?.story || undefined,
]
export const traitsOfMarker = (marker: MarkerModel): Traits => ({
  place: `${marker.latitude} ${marker.longitude}`,
  time: marker.advancedInfo?.observedDate,
  others: othersOf(marker),
})
export const traitsOfTool = (tool: MapToolModel): Traits => ({
  place: JSON.stringify(tool.shape),
  time: tool.advancedInfo?.observedDate,
  others: othersOf(tool),
})

/**
 * Each change gives an object a new id, and nothing tells which one it had. So it is known again by what it still has in
 * common with its former self. Where two are as alike, nobody can tell.
 */
export function heirOf<T>(former: T, candidates: readonly T[], traitsOf: (object: T) => Traits): T | undefined {
  const known = traitsOf(former)
  const ranked = candidates
    .map(candidate => ({ candidate, likeness: likenessOf(known, traitsOf(candidate)) }))
    .filter(({ likeness }) => likeness > 0)
    .sort((a, b) => b.likeness - a.likeness)
  const [first, second] = ranked
  return first && first.likeness !== second?.likeness ? first.candidate : undefined
}

function likenessOf(one: Traits, other: Traits): number {
  const isSamePlace = one.place === other.place
  const isSameTime = one.time !== undefined && one.time === other.time
  const shared = one.others.filter((trait, at) => trait !== undefined && trait === other.others[at]).length
  if (!(isSamePlace && isSameTime) && !((isSamePlace || isSameTime) && shared > 0)) return 0
  return shared + (isSamePlace ? 2 : 0) + (isSameTime ? 2 : 0)
}
