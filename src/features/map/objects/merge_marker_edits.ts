import { isDeepEqual } from '../../../utils/is_deep_equal'
import type { MarkerDraft, MarkerPhoto } from './marker_draft'

/**
 * Fields that belong together. When two versions of a marker are merged, all fields of a group come from the same
 * version. Otherwise, the latitude of one version and the longitude of the other could be combined into a wrong place.
 */
const fieldGroups: readonly (readonly (keyof MarkerDraft)[])[] = [
  ['lat', 'lon'],
  ['type', 'subtype'],
]

/**
 * Merges the user's changes into `current`, which another phone has saved in the meantime. `base` is the draft before
 * the user's changes.
 */
export function mergeMarkerEdits(draft: MarkerDraft, base: MarkerDraft, current: MarkerDraft): MarkerDraft {
  const changed = (Object.keys(draft) as (keyof MarkerDraft)[]).filter(key => !isDeepEqual(draft[key], base[key]))
  const mergedKeys = new Set([
    ...changed,
    ...fieldGroups.flatMap(keys => (keys.some(key => changed.includes(key)) ? keys : [])),
  ])
  const idOf = ({ key, image }: MarkerPhoto) => image?.imageId ?? key
  const [baseIds, draftIds, currentIds] = [base, draft, current].map(({ photos }) => new Set(photos.map(idOf)))
  return {
    ...current,
    ...Object.fromEntries([...mergedKeys].map(key => [key, draft[key]])),
    photos: [
      ...current.photos.filter(photo => draftIds?.has(idOf(photo)) || !baseIds?.has(idOf(photo))),
      ...draft.photos.filter(photo => !baseIds?.has(idOf(photo)) && !currentIds?.has(idOf(photo))),
    ],
  }
}
