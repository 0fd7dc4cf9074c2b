import * as z from 'zod/mini'
import {
  firstSubtypes,
  type MarkerType,
  markerTypes,
  readCategory,
  typeOfSubtype,
} from '../../../../models/map_objects/marker_types'
import { type Choices, userChoice } from '../../../../storage/choices'

/** How many markers, lines and areas there are in all. Reports tell it. */
export const objectCount = userChoice('TotalMapObjects', z.nullable(z.number()), null)

const RecentMarkerItem = z.object({ type: z.enum(markerTypes), subtype: z.string() })
type RecentMarkerItem = z.infer<typeof RecentMarkerItem>

/** What the user marked last, the newest first. */
export const recentSubtypes = userChoice('recent_marker_items', z.array(RecentMarkerItem), [])
const mostRecent = 3

export function rememberSubtype(choices: Pick<Choices, 'change'>, type: MarkerType, subtype: string): void {
  if (subtype === '') return
  choices.change(recentSubtypes, former =>
    [{ type, subtype }, ...former.filter(item => item.subtype !== subtype)].slice(0, mostRecent),
  )
}

/** The last of them is the newest. */
export function rememberSubtypes(
  choices: Pick<Choices, 'change'>,
  markers: readonly { readonly category: string }[],
): void {
  for (const { category } of markers) {
    const { type, subtype } = readCategory(category)
    rememberSubtype(choices, type, subtype)
  }
}

/**
 * Three to choose from at once: one that was just picked, those used last, and then the first of all. `allowed` are the
 * types that a saved marker may have.
 */
export function offeredSubtypes(
  recent: readonly RecentMarkerItem[],
  picked?: RecentMarkerItem,
  allowed?: readonly MarkerType[],
): readonly RecentMarkerItem[] {
  const isNew = picked && !recent.some(({ subtype }) => subtype === picked.subtype)
  const known = (isNew ? [picked, ...recent] : recent).filter(({ type }) => !allowed || allowed.includes(type))
  const others = firstSubtypes(
    known.map(({ subtype }) => subtype),
    mostRecent,
    allowed,
  )
  return [...known, ...others.map(subtype => ({ type: typeOfSubtype(subtype), subtype }))].slice(0, mostRecent)
}
