import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { ClearCacheUseCase } from './clear_cache_use_case'
import { PreferenceStore } from './preference_store'

/**
 * Creates a `PreferenceStore` for tests, which keeps its values in memory. Pass the same `preferences` twice to
 * simulate a restart of the app.
 */
export const createInMemoryPreferenceStore = (preferences = new InMemorySynchronousStorage()) =>
  new PreferenceStore(preferences, new ClearCacheUseCase(preferences))
