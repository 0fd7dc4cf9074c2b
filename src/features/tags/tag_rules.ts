import { type AvailableTags, isSameTag } from '../../domain/gallery/tags_use_case'
import { tagLook } from '../../models/gallery/animal_tag'

/** The tags that a page offers: animals that the server recognizes, and the user's own tags. */
export interface OfferedTags {
  readonly common: readonly string[]
  readonly custom: readonly string[]
}

interface OfferOptions {
  /** Tags that the media already have, which aren't offered again. */
  readonly existing?: readonly string[]
  /** Offers only tags that some media have: filtering by others would find nothing. */
  readonly isUsedOnly?: boolean
}

const has = (tags: readonly string[], tag: string) => tags.some(each => isSameTag(each, tag))

/** Each tag is in one of the lists only: the name of an animal is never a custom tag, however the user has written it. */
export function offeredTags(
  { system, user }: AvailableTags,
  { existing = [], isUsedOnly = false }: OfferOptions = {},
): OfferedTags {
  const isNew = (tag: string) => !has(existing, tag)
  return {
    common: (isUsedOnly ? user.filter(tag => has(system, tag)) : system).filter(isNew),
    custom: user.filter(tag => !has(system, tag) && isNew(tag)),
  }
}

const maxTagsPerItem = 10

export const hasMaxTags = (existing: readonly string[], chosen: readonly string[]): boolean =>
  new Set(existing).size + chosen.length >= maxTagsPerItem

export const addTag = (chosen: readonly string[], tag: string): readonly string[] =>
  has(chosen, tag) ? chosen : [...chosen, tag]

const nameOf = (tag: string) => tagLook(tag).label

/**
 * Names of tags that contain the typed text and aren't chosen yet, animals first. Nothing for a single letter, which would
 * match almost all.
 */
export function suggestedNames(
  { common, custom }: OfferedTags,
  chosen: readonly string[],
  typed: string,
): readonly string[] {
  const letters = typed.trim().toLowerCase()
  if (letters.length < 2) return []
  const unchosen = [...common, ...custom].filter(tag => !has(chosen, tag))
  return unchosen.map(nameOf).filter(name => name.toLowerCase().includes(letters))
}

/**
 * Returns the existing tag with this name, or else the name itself. The app may display another name for a tag than the
 * server uses.
 */
export const findTagByName = ({ system, user }: AvailableTags, name: string): string =>
  [...system, ...user].find(tag => isSameTag(tag, name) || isSameTag(nameOf(tag), name)) ?? name

export const isChosen = has
