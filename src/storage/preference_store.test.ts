import { beforeEach, expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import type { ClearCacheUseCase } from './clear_cache_use_case'
import { createInMemoryClearCache } from './in_memory_preference_store'
import { definePreferenceForAllUsers, defineUserPreference, PreferenceStore } from './preference_store'

const view = definePreferenceForAllUsers('view', z.enum(['list', 'grid']), 'list')
const folded = defineUserPreference('folded', z.array(z.number()), [])
let storage: InMemorySynchronousStorage
let clearCache: ClearCacheUseCase
const start = () => {
  clearCache = createInMemoryClearCache(storage)
  return new PreferenceStore(storage, clearCache)
}

beforeEach(() => {
  storage = new InMemorySynchronousStorage()
})

it('restores choices after a restart, and deletes the user’s own on sign-out', async () => {
  start().set(view, 'grid')
  start().change(folded, ids => [...ids, 4])
  const preferences = start()
  expect([preferences.of(view).value, preferences.of(folded).value]).toEqual(['grid', [4]])
  await clearCache.clearAll()
  expect([preferences.of(view).value, preferences.of(folded).value]).toEqual(['grid', []])
  expect(start().of(folded).value).toEqual([])
})

it('replaces invalid stored values by the default', () => {
  for (const text of ['"tiles"', '{', '5']) {
    storage.set('view', text)
    expect(start().of(view).value).toBe('list')
  }
})

it('remembers an unfinished cleanup after a restart', async () => {
  start()
  clearCache.register('stuck', () => new Promise(() => {}))
  void clearCache.clearAll()
  start()
  await vi.waitFor(async () => expect(await clearCache.findDue()).toBe('user'))
  await clearCache.clearAll()
  expect(await clearCache.findDue()).toBeUndefined()
})
