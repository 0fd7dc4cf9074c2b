import { expect, it } from 'vitest'
import { LogsStorage } from './logs_storage'

const nearlyFull = 5 * 1024 * 1024 - 11

it('goes on in the other file when one is full, also after a restart, and drops the oldest', async () => {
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
