import { beforeEach, expect, it, vi } from 'vitest'
import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { ClearCacheUseCase } from './clear_cache_use_case'
import { DeletionMarks } from './deletion_marks'
import { InMemoryDurableStore } from './in_memory_durable_store'
import { createInMemoryClearCache } from './in_memory_preference_store'

let storage: InMemorySynchronousStorage
const clearPictures = vi.fn()
const clearLists = vi.fn()

function start() {
  const clearCache = createInMemoryClearCache(storage)
  clearCache.register('pictures', clearPictures)
  clearCache.register('lists', clearLists)
  clearCache.register('preferences', () => storage.clear('user.'), 'localStorage')
  return clearCache
}

/** Returns a function that ends the app without warning: `localStorage` is again as it was at the time of the call. */
function saveLocalStorage(): () => void {
  const isLocal = ([key]: readonly [string, string]) => !key.startsWith('durable.')
  const onDisk = [...storage.texts].filter(isLocal)
  return () => {
    const durable = [...storage.texts].filter(entry => !isLocal(entry))
    storage = new InMemorySynchronousStorage()
    for (const [key, text] of [...onDisk, ...durable]) storage.set(key, text)
  }
}

beforeEach(() => {
  storage = new InMemorySynchronousStorage()
  vi.resetAllMocks()
})

it('repeats the cleanup at the next start if one step has failed, without skipping the others', async () => {
  clearPictures.mockRejectedValueOnce(new Error('database is blocked'))
  await start().clearAll()
  expect([clearLists.mock.calls.length, await start().findDue()]).toEqual([1, 'user'])
  await start().clearAll()
  expect([clearPictures.mock.calls.length, await start().findDue()]).toEqual([2, undefined])
})

it('remembers marks although the phone ends the app a moment later', async () => {
  const kill = saveLocalStorage()
  await start().markDue('guest')
  kill()
  expect(await start().findDue()).toBe('guest')
})

it('deletes values that are back in localStorage after a kill, but not those of the next user', async () => {
  storage.set('user.inbox', 'from the previous user')
  storage.set('clear_due', 'guest')
  let kill = saveLocalStorage()
  await start().clearAll()
  kill()
  expect(storage.get('user.inbox')).toBeDefined()
  expect([await start().repeatLostDeletions(), await start().findDue()]).toEqual([true, undefined])
  expect(storage.get('user.inbox')).toBeUndefined()

  storage.set('user.inbox', 'from the next user')
  kill = saveLocalStorage()
  kill()
  expect([await start().repeatLostDeletions(), storage.get('user.inbox')]).toEqual([false, 'from the next user'])
  expect([clearPictures.mock.calls.length, clearLists.mock.calls.length]).toEqual([1, 1])
})

it('keeps the preferences of the next user although the database has failed during a deletion', async () => {
  await start().clearAll()
  const database = new InMemoryDurableStore(storage)
  database.isFull = true
  await new ClearCacheUseCase(new DeletionMarks(database, storage)).clearAll()
  storage.set('user.inbox', 'from the next user')
  expect([await start().repeatLostDeletions(), storage.get('user.inbox')]).toEqual([false, 'from the next user'])
})
