import { openDB } from 'idb'
import { expect, it } from 'vitest'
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
