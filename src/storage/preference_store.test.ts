/*
 * Runs preference stores over one in-memory storage, which is renewed before each test. A new
 * store on the same storage stands for a restart: it holds no values yet, so it must read them
 * back from the stored text.
 */
import { beforeEach, expect, it } from 'vitest'
import * as z from 'zod/mini'
import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import {
  definePreferenceForAllUsers,
  definePreferenceKeptAfterSignOut,
  defineUserPreference,
  PreferenceStore,
} from './preference_store'

const view = definePreferenceForAllUsers('view', z.enum(['list', 'grid']), 'list')
const folded = defineUserPreference('folded', z.array(z.number()), [])
const filters = definePreferenceKeptAfterSignOut('filters', z.array(z.string()), [])
let storage: InMemorySynchronousStorage
const start = () => new PreferenceStore(storage)

beforeEach(() => {
  storage = new InMemorySynchronousStorage()
})

it('restores choices after a restart, and keeps those of two users apart', () => {
  const preferences = start()
  const ofJo = preferences.forUser({ user: 'first session', kept: 'jo' })
  ofJo.set(view, 'grid')
  ofJo.set(filters, ['Big bucks'])
  ofJo.change(folded, ids => [...ids, 4])
  // The parent store sees the grid at once, because user stores delegate shared choices to it.
  expect(preferences.of(view).value).toBe('grid')

  const read = (user: string, kept: string) => {
    const restarted = start().forUser({ user, kept })
    return [restarted.of(view).value, restarted.of(filters).value, restarted.of(folded).value]
  }
  expect(read('first session', 'jo')).toEqual(['grid', ['Big bucks'], [4]])
  // Same kept folder but a new user folder: the filters return, while `folded` falls back to its
  // default.
  expect(read('next session', 'jo')).toEqual(['grid', ['Big bucks'], []])
  expect(read('session of Ann', 'ann')).toEqual(['grid', [], []])
})

it('replaces invalid stored values by the default', () => {
  // In turn: a string outside the enum, broken JSON, and a wrong type.
  for (const text of ['"tiles"', '{', '5']) {
    storage.set('view', text)
    expect(start().of(view).value).toBe('list')
  }
})
