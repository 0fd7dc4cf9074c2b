import { isSameTag, type KnownTags } from '../../domain/gallery/tags_use_case'
import { tagLook } from '../../models/gallery/animal_tag'

/** The tags that a page offers: the animals that the cloud knows, and what the user has thought of. */
export interface OfferedTags {
  readonly common: readonly string[]
  readonly custom: readonly string[]
}

interface Wanted {
  /** What the media have already isn't offered again. */
  readonly existing?: readonly string[]
  /** To filter by, only tags that some media have are of use. */
  readonly isUsedOnly?: boolean
}

const has = (tags: readonly string[], tag: string) => tags.some(each => isSameTag(each, tag))

/** An animal that the user has written in their own way stays theirs alone, in one of the two lists. */
export function offeredTags(
  { system, user }: KnownTags,
  { existing = [], isUsedOnly = false }: Wanted = {},
): OfferedTags {
  const isNew = (tag: string) => !has(existing, tag)
  return {
    common: (isUsedOnly ? user.filter(tag => has(system, tag)) : system).filter(isNew),
    custom: user.filter(tag => !has(system, tag) && isNew(tag)),
  }
}

const maxTagsPerItem = 10

export const isFull = (existing: readonly string[], chosen: readonly string[]): boolean =>
  new Set(existing).size + chosen.length >= maxTagsPerItem

export const withTag = (chosen: readonly string[], tag: string): readonly string[] =>
  has(chosen, tag) ? chosen : [...chosen, tag]

const nameOf = (tag: string) => tagLook(tag).label

/** The names that fit the letters so far and aren't chosen yet, animals first. One letter would fit nearly all. */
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

/** Who writes the name of a tag that exists means that tag, though the cloud may call it otherwise. */
export const tagNamed = ({ system, user }: KnownTags, name: string): string =>
  [...system, ...user].find(tag => isSameTag(tag, name) || isSameTag(nameOf(tag), name)) ?? name

export const isChosen = has
