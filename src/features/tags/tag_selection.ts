import { isSameTag, type SystemAndUserTags } from '../../domain/gallery/tags_use_case'
import { getTagLabelAndColors } from '../../models/gallery/recognized_animals_and_boxes'

/** The tags that a page offers: animals that the server recognizes, and the user's own tags. */
export interface SelectableTags {
  readonly common: readonly string[]
  readonly custom: readonly string[]
}

interface OfferOptions {
  /** Tags that the media already have, which aren't offered again. */
  readonly existing?: readonly string[]
  /** Whether to offer only tags that some media have. In a filter, other tags would find nothing. */
  readonly isUsedOnly?: boolean
}

const has = (tags: readonly string[], tag: string) => tags.some(each => isSameTag(each, tag))

/**
 * Returns the tags to offer, each in only one list. A user's own tag with the name of an animal is only offered among
 * the animals. Upper and lower case don't matter.
 */
export function getSelectableTags(
  { system, user }: SystemAndUserTags,
  { existing = [], isUsedOnly = false }: OfferOptions = {},
): SelectableTags {
  const isNew = (tag: string) => !has(existing, tag)
  return {
    common: (isUsedOnly ? user.filter(tag => has(system, tag)) : system).filter(isNew),
    custom: user.filter(tag => !has(system, tag) && isNew(tag)),
  }
}

const maxTagsPerItem = 10

export const isTagLimitPerItemReached = (existing: readonly string[], chosen: readonly string[]): boolean =>
  new Set(existing).size + chosen.length >= maxTagsPerItem

export const addToSelectedTags = (chosen: readonly string[], tag: string): readonly string[] =>
  has(chosen, tag) ? chosen : [...chosen, tag]

const nameOf = (tag: string) => getTagLabelAndColors(tag).label

/**
 * Returns the names of unchosen tags that contain the typed text, animals first. Suggests nothing for a single letter,
 * which would match almost all tags.
 */
export function suggestTagNames(
  { common, custom }: SelectableTags,
  chosen: readonly string[],
  typed: string,
): readonly string[] {
  const letters = typed.trim().toLowerCase()
  if (letters.length < 2) return []
  const unchosen = [...common, ...custom].filter(tag => !has(chosen, tag))
  return unchosen.map(nameOf).filter(name => name.toLowerCase().includes(letters))
}

/**
 * Returns the existing tag for a typed name, or the name itself as a new tag. Also finds tags by the name that the app
 * displays, which can differ from the server's.
 */
export const getExistingOrNewTag = ({ system, user }: SystemAndUserTags, name: string): string =>
  [...system, ...user].find(tag => isSameTag(tag, name) || isSameTag(nameOf(tag), name)) ?? name

export const isTagChosen = has
