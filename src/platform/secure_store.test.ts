import { afterEach, expect, it, vi } from 'vitest'
import { reuseDatabaseConnection } from './reuse_database_connection'
import { BrowserSecureStore } from './secure_store'

afterEach(() => void vi.restoreAllMocks())

it('stores texts across page loads, and only encrypted', async () => {
  await new BrowserSecureStore().write('token', 'secret')
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  const store = new BrowserSecureStore()
  expect(await store.read('token')).toBe('secret')
  await store.write('token', 'other')
  expect(JSON.stringify(put.mock.calls)).not.toContain('other')
})

it('applies changes in order, although a deletion is faster than the encryption before it', async () => {
  const store = new BrowserSecureStore()
  await Promise.all([store.write('token', 'secret'), store.write('token', undefined)])
  expect(await store.read('token')).toBeUndefined()
})

it('no longer returns a deleted text, even if the browser refuses to delete it', async () => {
  const store = new BrowserSecureStore()
  await store.write('token', 'secret')
  vi.spyOn(IDBObjectStore.prototype, 'delete').mockImplementation(() => {
    throw new DOMException('no', 'UnknownError')
  })
  await store.write('token', undefined)
  expect(await store.read('token')).toBeUndefined()
})

it('shares one connection, reopens a lost one, and rejects soon if one doesn’t open', async () => {
  vi.useFakeTimers()
  const connect = vi.fn(async (_onLost: () => void) => connect.mock.calls.length)
  const get = reuseDatabaseConnection(connect)
  expect(await Promise.all([get(), get()])).toEqual([1, 1])
  connect.mock.calls[0]?.[0]()
  expect(await get()).toBe(2)

  let open: (value: string) => void = () => {}
  const getSlow = reuseDatabaseConnection(() => new Promise<string>(resolve => (open = resolve)))
  const waiting = expect(getSlow()).rejects.toThrow('does not open')
  await vi.advanceTimersByTimeAsync(3000)
  await waiting
  open('late')
  expect(await getSlow()).toBe('late')
  vi.useRealTimers()
})
