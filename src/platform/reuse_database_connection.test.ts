import { openDB } from 'idb'
import { expect, it, vi } from 'vitest'
import { detectLostConnection, reuseDatabaseConnection } from './reuse_database_connection'

it('lets a newer version of the app upgrade the database, and opens a new connection afterwards', async () => {
  let version = 1
  const connect = reuseDatabaseConnection(onLost => openDB('lists', version, detectLostConnection(onLost)))
  const first = await connect()
  expect(await connect()).toBe(first)
  version = 2
  const upgraded = await openDB('lists', version)
  expect(upgraded.version).toBe(2)
  expect((await connect()).version).toBe(2)
})

it('rejects if the browser refuses access at once, and tries again at the next call', async () => {
  const open = vi.fn((): Promise<string> => {
    throw new DOMException('storage is refused', 'SecurityError')
  })
  const connect = reuseDatabaseConnection(open)
  const connection = connect()
  await expect(connection).rejects.toThrow('refused')
  open.mockResolvedValue('open')
  expect(await connect()).toBe('open')
})
