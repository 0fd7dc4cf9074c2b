/*
 * Checks that sign-in and sign-out survive several windows, restarts and outdated records. Each
 * `openWindow` builds a new `UserFolder` over the same three shared stores and restores it, so a
 * further call acts as a second window or as the next start. What that window then shows is what
 * the stored record says. `beforeEach` replaces the stores, so no record passes from one test to
 * another.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { InMemorySynchronousStorage } from '../platform/synchronous_storage'
import { InMemorySecureStore } from '../testing/in_memory_secure_store'
import type { DurableStore } from './durable_store'
import { InMemoryDurableStore } from './in_memory_durable_store'
import { PreferenceStore } from './preference_store'
import { UserFolder } from './user_folder'

let storage: InMemorySynchronousStorage
let database: InMemoryDurableStore
let secureStore: InMemorySecureStore

/** Opens a window of the app. */
async function openWindow(): Promise<UserFolder> {
  const durableStore = database as unknown as DurableStore
  const preferences = new PreferenceStore(storage)
  const window = new UserFolder({ durableStore, secureStore, storage, preferences })
  await window.restore()
  return window
}

async function signIn(window: UserFolder, email: string): Promise<string | undefined> {
  await window.enter(email, () => window.leave())
  // Without this, the record would name no folder, and a later `openWindow` would find nobody
  // signed in.
  await window.remember(true)
  return window.current.value?.name
}

beforeEach(() => {
  // Without `navigator.locks`, `holdLock` requests nothing, so the folders work without real
  // locks.
  vi.stubGlobal('navigator', {})
  storage = new InMemorySynchronousStorage()
  database = new InMemoryDurableStore()
  secureStore = new InMemorySecureStore()
})

it('doesn’t sign out the next user if a window of the previous one wakes up late', async () => {
  await signIn(await openWindow(), 'jo@x.com')
  const suspended = await openWindow()
  const folder = await signIn(await openWindow(), 'ann@x.com')
  // This window still has Jo's folder open, but the newer record names Ann's. `leave` therefore
  // closes its own folder without storing a record.
  await suspended.leave()
  expect((await openWindow()).current.value?.name).toBe(folder)
})

describe('if another window is deleting the user’s account', () => {
  it('signs out the user although the deletion has failed', async () => {
    const window = await openWindow()
    await signIn(window, 'jo@x.com')
    const other = await openWindow()
    await other.setDeletedAccount('jo')
    await other.setDeletedAccount(undefined)
    await window.leave()
    expect((await openWindow()).current.value).toBeUndefined()
  })

  it('leaves nothing of the user although this window signs them out first', async () => {
    const window = await openWindow()
    await signIn(window, 'jo@x.com')
    const other = await openWindow()
    await other.setDeletedAccount('jo')
    await window.leave()
    // The record no longer names the folder that this window has open, so this second sign-out
    // doesn't overwrite the first one's record.
    await other.leave()
    const next = await openWindow()
    expect([next.deletedAccount, await next.readEmail()]).toEqual(['jo', undefined])
  })
})

it.each(['database', 'localStorage'])(
  'keeps a user signed out although the record in the %s is outdated',
  async place => {
    const window = await openWindow()
    await signIn(window, 'jo@x.com')
    // Keeps the texts from before the sign-out. Put back later, they have a lower `changedAt` than
    // the record in the database and lose against it.
    const onDisk = new InMemorySynchronousStorage()
    for (const [key, text] of storage.texts) onDisk.set(key, text)
    database.isFull = place === 'database'
    await window.leave()
    if (place === 'localStorage') storage = onDisk
    expect((await openWindow()).current.value).toBeUndefined()
  },
)

it('finds the user’s folder without databases, although `localStorage` had lost the sign-in before', async () => {
  const folder = await signIn(await openWindow(), 'jo@x.com')
  storage = new InMemorySynchronousStorage()
  // Restoring finds the record in the database and renews the missing copy, on which the last
  // window depends.
  await openWindow()
  vi.spyOn(database, 'read').mockRejectedValue(new Error('The database does not open'))
  expect((await openWindow()).current.value?.name).toBe(folder)
})
