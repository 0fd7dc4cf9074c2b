/*
 * Checks the rules for offering, limiting and finding tags, mostly with one shared set of tags
 * whose spellings overlap on purpose.
 */
import { expect, it } from 'vitest'
import {
  addToSelectedTags,
  getExistingOrNewTag,
  getSelectableTags,
  isTagLimitPerItemReached,
  suggestTagNames,
} from './tag_selection'

/**
 * 'deer ' differs from 'Deer' only in case and a space, so it counts as the animal. That leaves
 * 'Split G2' as the only custom tag.
 */
const known = { system: ['Deer', 'White Tail Buck', 'Hog'], user: ['deer ', 'Split G2', 'White Tail Buck'] }

it('offers animals and custom tags separately, without duplicates', () => {
  expect(getSelectableTags(known)).toEqual({ common: known.system, custom: ['Split G2'] })
  expect(getSelectableTags(known, { existing: ['hog', ' split g2'] })).toEqual({
    common: ['Deer', 'White Tail Buck'],
    custom: [],
  })
  // Used animals keep the user's spelling, hence 'deer ' and not 'Deer'.
  expect(getSelectableTags(known, { isUsedOnly: true }).common).toEqual(['deer ', 'White Tail Buck'])
})

it('allows up to ten tags, without duplicates', () => {
  const nine = ['1', '2', '3', '4', '5', '6', '7', '8', '9']
  // A repeated '1' leaves nine distinct tags, below the limit; nine plus one new tag reach ten.
  expect([isTagLimitPerItemReached([...nine, '1'], []), isTagLimitPerItemReached(nine, ['new'])]).toEqual([false, true])
  expect(addToSelectedTags(['Deer'], 'DEER')).toEqual(['Deer'])
})

it('finds tags by the names that the app displays', () => {
  const suggested = (typed: string) => suggestTagNames(getSelectableTags(known), ['Deer'], typed)
  // A single letter finds nothing, even with a space before it. 'it' occurs in both “Whitetail”
  // and “Split”.
  expect([suggested(' t'), suggested('it')]).toEqual([[], ['Whitetail Buck', 'Split G2']])
  const named = ['whitetail buck', 'white tail buck', 'Drop tine'].map(name => getExistingOrNewTag(known, name))
  expect(named).toEqual(['White Tail Buck', 'White Tail Buck', 'Drop tine'])
})
