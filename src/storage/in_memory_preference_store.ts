import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { ClearCacheUseCase } from './clear_cache_use_case'
import { PreferenceStore } from './preference_store'

/** Choices for tests. Pass the same `preferences` twice to simulate a restart of the app. */
export const createInMemoryPreferenceStore = (preferences = new InMemorySynchronousStorage()) =>
  new PreferenceStore(preferences, new ClearCacheUseCase(preferences))
