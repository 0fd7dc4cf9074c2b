import { MemoryPreferences } from '../platform/preferences'
import { Choices } from './choices'
import { ClearCacheUseCase } from './clear_cache_use_case'

/** Choices for tests. Pass the same `preferences` twice to simulate a restart of the app. */
export const choicesInMemory = (preferences = new MemoryPreferences()) =>
  new Choices(preferences, new ClearCacheUseCase(preferences))
