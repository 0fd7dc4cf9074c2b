import { expect, it, vi } from 'vitest'
import { LogsStorage } from './logs_storage'

const nearlyFull = 5 * 1024 * 1024 - 11

it('continues in the other file when one is full, even after a restart, and deletes the oldest entries', async () => {
  const storage = new LogsStorage()
  storage.append('a'.repeat(nearlyFull))
  await storage.flush()
  storage.append('twenty characters 1\n')
  await storage.flush()

  const restarted = new LogsStorage()
  restarted.append('b\n')
  const [first, second] = await restarted.getLogFiles()
  expect(first?.size).toBe(nearlyFull)
  expect(await second?.text()).toBe('twenty characters 1\nb\n')

  restarted.append('c'.repeat(nearlyFull))
  const [emptied] = await restarted.getLogFiles()
  expect((await emptied?.text())?.startsWith('c')).toBe(true)
})

it('drops entries if the phone’s storage is full, without an uncaught error', async () => {
  const storage = new LogsStorage()
  await storage.clear()
  const add = vi.spyOn(IDBObjectStore.prototype, 'add').mockImplementationOnce(function (this: IDBObjectStore) {
    this.transaction.abort()
    throw new DOMException('full', 'QuotaExceededError')
  })
  storage.append('lost\n')
  await storage.flush()
  add.mockRestore()
  storage.append('kept\n')
  const [file] = await storage.getLogFiles()
  expect(await file?.text()).toBe('kept\n')
})

it('continues in the newer file after the phone’s clock was set back', async () => {
  const storage = new LogsStorage()
  await storage.clear()
  for (const text of ['a'.repeat(nearlyFull), 'twenty characters 1\n']) storage.append(text)
  await storage.flush()
  vi.spyOn(Date, 'now').mockReturnValue(1000)
  for (const text of ['b\n', 'c\n']) {
    storage.append(text)
    await storage.flush()
  }
  vi.restoreAllMocks()
  const [, second] = await storage.getLogFiles()
  expect(await second?.text()).toBe('twenty characters 1\nb\nc\n')
})
