import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { ClearCacheUseCase } from './clear_cache_use_case'
import { DeletionMarks } from './deletion_marks'
import type { DurableStore } from './durable_store'
import { PreferenceStore } from './preference_store'

/**
 * Creates a `PreferenceStore` for tests, which keeps its values in memory. Pass the same `preferences` twice to
 * simulate a restart of the app.
 */
export const createInMemoryPreferenceStore = (preferences = new InMemorySynchronousStorage()) =>
  new PreferenceStore(preferences, createInMemoryClearCache(preferences))

/** Creates a `ClearCacheUseCase` for tests. Pass the same `preferences` twice to simulate a restart of the app. */
export const createInMemoryClearCache = (preferences = new InMemorySynchronousStorage()) =>
  new ClearCacheUseCase(new DeletionMarks(createInMemoryDurableStore(preferences), preferences))

/** Creates a `DurableStore` for tests. Its records are stored in `preferences`, with the prefix `durable.`. */
export function createInMemoryDurableStore(
  preferences: InMemorySynchronousStorage,
): Pick<DurableStore, 'read' | 'set'> {
  return {
    read: async ({ key, byDefault }) => {
      const text = preferences.get(`durable.${key}`)
      return text === undefined ? byDefault : JSON.parse(text)
    },
    set: async ({ key }, value) => {
      preferences.set(`durable.${key}`, JSON.stringify(value))
      return value
    },
  }
}
