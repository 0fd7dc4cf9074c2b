import * as z from 'zod/mini'
import {
  getMarkerSubtypesExcept,
  getMarkerTypeOfSubtype,
  type MarkerType,
  markerTypes,
  parseMarkerKind,
} from '../../../../models/map_objects/marker_types'
import { defineUserPreference, type PreferenceStore } from '../../../../storage/preference_store'

/** Number of all markers, lines and areas, for analytics events. */
export const lastKnownMapObjectCount = defineUserPreference('TotalMapObjects', z.nullable(z.number()), null)

const RecentMarkerItem = z.object({ type: z.enum(markerTypes), subtype: z.string() })
type RecentMarkerItem = z.infer<typeof RecentMarkerItem>

/** Recently used kinds of markers, newest first. */
export const recentMarkerKinds = defineUserPreference('recent_marker_items', z.array(RecentMarkerItem), [])
const maxSubtypes = 3

export function saveRecentMarkerKind(
  preferences: Pick<PreferenceStore, 'change'>,
  type: MarkerType,
  subtype: string,
): void {
  if (subtype === '') return
  preferences.change(recentMarkerKinds, previous =>
    [{ type, subtype }, ...previous.filter(item => item.subtype !== subtype)].slice(0, maxSubtypes),
  )
}

/** Remembers the markers' kinds as suggestions for new markers. The last marker has to be the newest. */
export function saveRecentMarkerKinds(
  preferences: Pick<PreferenceStore, 'change'>,
  markers: readonly { readonly category: string }[],
): void {
  for (const { category } of markers) {
    const { type, subtype } = parseMarkerKind(category)
    saveRecentMarkerKind(preferences, type, subtype)
  }
}

/**
 * Returns the three kinds that the marker form suggests. A kind that the user has just chosen comes first, then
 * recently used kinds, then the first kinds of the full list. `allowed` contains the types that can be suggested.
 * Undefined if there is no restriction.
 */
export function getSuggestedMarkerKinds(
  recent: readonly RecentMarkerItem[],
  picked?: RecentMarkerItem,
  allowed?: readonly MarkerType[],
): readonly RecentMarkerItem[] {
  const isNew = picked && !recent.some(({ subtype }) => subtype === picked.subtype)
  const preferred = (isNew ? [picked, ...recent] : recent).filter(({ type }) => !allowed || allowed.includes(type))
  const others = getMarkerSubtypesExcept(
    preferred.map(({ subtype }) => subtype),
    maxSubtypes,
    allowed,
  )
  return [...preferred, ...others.map(subtype => ({ type: getMarkerTypeOfSubtype(subtype), subtype }))].slice(
    0,
    maxSubtypes,
  )
}
