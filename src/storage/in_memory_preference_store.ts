import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { ClearCacheUseCase } from './clear_cache_use_case'
import { DeletionMarks } from './deletion_marks'
import { InMemoryDurableStore } from './in_memory_durable_store'
import { PreferenceStore } from './preference_store'

/**
 * Creates a `PreferenceStore` for tests, which keeps its values in memory. Pass the same `preferences` twice to
 * simulate a restart of the app.
 */
export const createInMemoryPreferenceStore = (storage = new InMemorySynchronousStorage()) =>
  new PreferenceStore(storage, createInMemoryClearCache(storage))

/** Creates a `ClearCacheUseCase` for tests. Pass the same `preferences` twice to simulate a restart of the app. */
export const createInMemoryClearCache = (storage = new InMemorySynchronousStorage()) =>
  new ClearCacheUseCase(new DeletionMarks(new InMemoryDurableStore(storage), storage))
