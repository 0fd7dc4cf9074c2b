/*
 * Exercises the two-file log through its public methods: entries are appended, flushed to the
 * database and read back as files. A restart is simulated by a second instance with the same
 * database name, which has to find the current file from the stored data alone.
 */
import { expect, it, vi } from 'vitest'
import { LogsStorage } from './logs_storage'

/**
 * Leaves room for 10 more bytes in a file, so the entry of 20 bytes has to go to the other one,
 * while two bytes would still fit.
 */
const nearlyFull = 5 * 1024 * 1024 - 11

let databases = 0
const createStorage = () => new LogsStorage(`logs ${++databases}`)

it('continues in the other file when one is full, even after a restart, and deletes the oldest entries', async () => {
  const storage = createStorage()
  storage.append('a'.repeat(nearlyFull))
  await storage.flush()
  storage.append('twenty characters 1\n')
  await storage.flush()

  const restarted = new LogsStorage(`logs ${databases}`)
  restarted.append('b\n')
  const [first, second] = await restarted.getLogFiles()
  expect(first?.size).toBe(nearlyFull)
  expect(await second?.text()).toBe('twenty characters 1\nb\n')

  restarted.append('c'.repeat(nearlyFull))
  const [emptied] = await restarted.getLogFiles()
  expect((await emptied?.text())?.startsWith('c')).toBe(true)
})

it('keeps the latest entries in memory while the phone’s storage is full', async () => {
  const storage = createStorage()
  const readLog = async () => (await storage.getLogFiles())[0]?.text()
  storage.append('before\n')
  await storage.flush()
  const add = vi.spyOn(IDBObjectStore.prototype, 'add').mockImplementation(function (this: IDBObjectStore) {
    this.transaction.abort()
    throw new DOMException('full', 'QuotaExceededError')
  })
  // The first entry exactly reaches the limit of 200,000 characters and is kept. The second
  // exceeds it by 8, so the older entry is dropped.
  for (const entry of ['a'.repeat(200_000), 'trouble\n']) {
    storage.append(entry)
    await storage.flush()
  }
  expect(await readLog()).toBe('before\ntrouble\n')
  add.mockRestore()
  storage.append('after\n')
  expect(await readLog()).toBe('before\ntrouble\nafter\n')
})

it('keeps the logs of two users apart, but adds what was logged before the first sign-in', async () => {
  const read = async (storage: LogsStorage) => (await storage.getLogFiles())[0]?.text()
  const beforeSignIn = new LogsStorage()
  beforeSignIn.append('launch page\n')
  const first = beforeSignIn.startNext('logs of Jo')
  first.append('home\n')
  expect(await read(first)).toBe('launch page\nhome\n')
  // Signing out doesn't make this log anonymous again: it remembers that there was a user, so its
  // entries aren't handed to Ann.
  const afterSignOut = first.startNext(undefined)
  afterSignOut.append('a late response for Jo\n')
  expect(await read(afterSignOut)).toBe('a late response for Jo\n')
  expect(await read(afterSignOut.startNext('logs of Ann'))).toBeUndefined()
})

it('continues in the newer file after the phone’s clock was set back', async () => {
  const storage = createStorage()
  for (const text of ['a'.repeat(nearlyFull), 'twenty characters 1\n']) storage.append(text)
  await storage.flush()
  vi.spyOn(Date, 'now').mockReturnValue(1000)
  // Two separate writes are needed. If the first stored the time 1000, the full file would seem
  // newer, and "c" would still fit into its last 10 bytes.
  for (const text of ['b\n', 'c\n']) {
    storage.append(text)
    await storage.flush()
  }
  vi.restoreAllMocks()
  const [, second] = await storage.getLogFiles()
  expect(await second?.text()).toBe('twenty characters 1\nb\nc\n')
})
