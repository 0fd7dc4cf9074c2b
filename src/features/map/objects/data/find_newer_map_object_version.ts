import { getMapShapeKind, type MapShape } from '../../../../models/map_objects/map_shape'
import type { MarkerModel } from '../../../../models/map_objects/marker_model'
import { parseMarkerKind } from '../../../../models/map_objects/marker_types'
import { mapShapeTexts } from '../map_shape_texts'
import { getMarkerKindName } from '../objects_texts'

/** Properties that identify an object, even if another phone has changed some of them. */
export interface MapObjectIdentifyingFields {
  readonly place: string
  readonly time: string | undefined
  readonly category: string
  readonly name: string
  /** The name that objects of this kind get if the user enters none. */
  readonly defaultName: string
  readonly story: string | undefined
  readonly photoIds: readonly string[]
}

const traitsOf = ({ name, category, advancedInfo }: MarkerModel | MapShape) => ({
  name,
  category,
  time: advancedInfo?.observedDate,
  story: advancedInfo?.story || undefined,
  photoIds: advancedInfo?.imageInfo.map(({ imageId }) => imageId) ?? [],
})
export const getMarkerIdentifyingFields = (marker: MarkerModel): MapObjectIdentifyingFields => ({
  ...traitsOf(marker),
  place: `${marker.latitude} ${marker.longitude}`,
  defaultName: getMarkerKindName(parseMarkerKind(marker.category).subtype),
})
export const getMapShapeIdentifyingFields = (tool: MapShape): MapObjectIdentifyingFields => ({
  ...traitsOf(tool),
  place: JSON.stringify(tool.shape),
  defaultName: mapShapeTexts.defaultName[getMapShapeKind(tool) ?? 'line'],
})

const leastLikeness = 3

/**
 * Finds an object again after another phone has changed it. Each change gives the object a new ID, and the server
 * doesn't tell which old ID it replaces. Returns the candidate that has most in common with the previous version.
 * Returns undefined if they don't have enough in common, or if two candidates match equally well.
 */
export function findNewerMapObjectVersion<T>(
  previous: T,
  candidates: readonly T[],
  traitsOf: (object: T) => MapObjectIdentifyingFields,
): T | undefined {
  const previousTraits = traitsOf(previous)
  const ranked = candidates
    .map(candidate => ({ candidate, likeness: likenessOf(previousTraits, traitsOf(candidate)) }))
    .filter(({ likeness }) => likeness >= leastLikeness)
    .sort((a, b) => b.likeness - a.likeness)
  const [first, second] = ranked
  return first && first.likeness !== second?.likeness ? first.candidate : undefined
}

/**
 * Returns how much two objects have in common. A shared photo counts most, since it belongs to a single object. The
 * kind and its default name count least, since many objects share them.
 */
function likenessOf(previous: MapObjectIdentifyingFields, other: MapObjectIdentifyingFields): number {
  const hasOwnName = previous.name.toLowerCase() !== previous.defaultName.toLowerCase()
  const weights: readonly (readonly [isShared: boolean, weight: number])[] = [
    [previous.photoIds.some(id => other.photoIds.includes(id)), 4],
    [previous.place === other.place, 2],
    [previous.time !== undefined && previous.time === other.time, 2],
    [previous.story !== undefined && previous.story === other.story, 2],
    [previous.name === other.name, hasOwnName ? 2 : 1],
    [previous.category === other.category, 1],
  ]
  return weights.reduce((sum, [isShared, weight]) => sum + (isShared ? weight : 0), 0)
}
