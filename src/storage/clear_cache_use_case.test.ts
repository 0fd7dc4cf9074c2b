import { expect, it, vi } from 'vitest'
import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { ClearCacheUseCase } from './clear_cache_use_case'

it('repeats the cleanup at the next start if one step has failed, without skipping the others', async () => {
  const preferences = new InMemorySynchronousStorage()
  const clearPictures = vi.fn().mockRejectedValueOnce(new Error('database is blocked'))
  const clearLists = vi.fn()
  const start = () => {
    const clearCache = new ClearCacheUseCase(preferences)
    clearCache.register('pictures', clearPictures)
    clearCache.register('lists', clearLists)
    return clearCache
  }
  await start().clearAll()
  expect([clearLists.mock.calls.length, start().due]).toEqual([1, 'user'])
  await start().clearAll()
  expect([clearPictures.mock.calls.length, start().due]).toEqual([2, undefined])
})
