import { afterEach, expect, it, vi } from 'vitest'
import { BrowserSecureStore } from './secure_store'

afterEach(() => void vi.restoreAllMocks())

it('stores texts across page loads, and only encrypted', async () => {
  await new BrowserSecureStore().write('token', 'secret')
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  const secureStore = new BrowserSecureStore()
  expect(await secureStore.read('token')).toBe('secret')
  await secureStore.write('token', 'other')
  expect(JSON.stringify(put.mock.calls)).not.toContain('other')
})

it('applies changes in order, although a deletion is faster than the encryption before it', async () => {
  const secureStore = new BrowserSecureStore()
  await Promise.all([secureStore.write('token', 'secret'), secureStore.write('token', undefined)])
  expect(await secureStore.read('token')).toBeUndefined()
})

it('no longer returns a deleted text, even if the browser refuses to delete it', async () => {
  const secureStore = new BrowserSecureStore()
  await secureStore.write('token', 'secret')
  vi.spyOn(IDBObjectStore.prototype, 'delete').mockImplementation(() => {
    throw new DOMException('no', 'UnknownError')
  })
  await secureStore.write('token', undefined)
  expect(await secureStore.read('token')).toBeUndefined()
})

it('keeps texts available if the database fails later, so that the user stays signed in', async () => {
  await new BrowserSecureStore().write('token', 'secret')
  const secureStore = new BrowserSecureStore()
  expect(await secureStore.read('token')).toBe('secret')
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('The database connection is closing.', 'InvalidStateError')
  })
  expect(await secureStore.read('token')).toBe('secret')
  expect(await secureStore.write('token', undefined)).toBe(false)
  expect(await secureStore.read('token')).toBeUndefined()
})
