import { MemoryPreferences } from '../platform/preferences'
import { Choices } from './choices'
import { ClearCacheUseCase } from './clear_cache_use_case'

/** For tests: what a phone remembers. Two that share their `preferences` are one phone before and after a start. */
export const choicesInMemory = (preferences = new MemoryPreferences()) =>
  new Choices(preferences, new ClearCacheUseCase(preferences))
