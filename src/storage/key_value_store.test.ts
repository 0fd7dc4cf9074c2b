// @ts-expect-error: it comes without types
import forceCloseDatabase from 'fake-indexeddb/lib/forceCloseDatabase'
import { beforeEach, expect, it, vi } from 'vitest'
import { waitForPendingPromises } from '../testing/wait_for_pending_promises'
import { type JsonObject, KeyValueStore } from './key_value_store'

let keyValueStore: KeyValueStore

beforeEach(async () => {
  keyValueStore = new KeyValueStore('test')
  // Each test opens the same database again, so records of the previous test would still be there.
  await Promise.all(['a', 'b'].map(box => keyValueStore.clearBox(box)))
})

it('stores one record per key of a box, in the order in which they were first written', async () => {
  await keyValueStore.putAll('a', { x: { n: 1 }, y: { n: 2 } })
  // Overwriting reuses the numeric id that x got on its first write, so x stays ahead of y.
  await keyValueStore.put('a', 'x', { n: 3 })
  await keyValueStore.put('b', 'x', { n: 4 })
  expect(await keyValueStore.getAll('a')).toEqual([{ n: 3 }, { n: 2 }])
  expect(await keyValueStore.count('b')).toBe(1)
  // The empty key is dropped before the transaction starts, and y is still deleted.
  await keyValueStore.deleteKeys('a', ['', 'y'])
  expect(await keyValueStore.getAll('a')).toEqual([{ n: 3 }])
})

it('includes later changes in data that was read ahead', async () => {
  await keyValueStore.put('a', 'x', { n: 1 })
  keyValueStore.readAhead('a')
  // This write discards the prefetched list, which could otherwise be returned without y.
  await keyValueStore.put('a', 'y', { n: 2 })
  expect(await keyValueStore.getAll('a')).toEqual([{ n: 1 }, { n: 2 }])
})

it('replaces a whole box at once', async () => {
  await keyValueStore.put('a', 'old', { n: 1 })
  await keyValueStore.replaceAll('a', { new: { n: 2 } })
  expect(await keyValueStore.getAll('a')).toEqual([{ n: 2 }])
})

it('deletes invalid records, and keeps the others', async () => {
  // `[1]` is valid JSON, but only objects that aren't arrays count as records. The cast gets it
  // past the type check.
  await keyValueStore.put('a', 'list', [1] as never)
  await keyValueStore.put('a', 'good', { n: 1 })
  expect(await keyValueStore.getAll('a')).toEqual([{ n: 1 }])
  // Shows that the bad record was really deleted, not just skipped in the result.
  expect(await keyValueStore.count('a')).toBe(1)
  await keyValueStore.put('a', 'list', [1] as never)
  expect(await keyValueStore.get('a', 'list')).toBeUndefined()
  expect(await keyValueStore.count('a')).toBe(1)
})

it('emits the current record and its changes', async () => {
  const seen: unknown[] = []
  const watching = keyValueStore.watch('a', 'x').subscribe(record => seen.push(record?.n))
  // Each change triggers a new asynchronous read, and a further change drops a read that is still
  // running. Waiting after each step keeps every state visible.
  const expectSeen = (...all: unknown[]) => vi.waitFor(() => expect(seen).toEqual(all))
  await expectSeen(undefined)
  await keyValueStore.put('a', 'x', { n: 1 })
  await expectSeen(undefined, 1)
  await keyValueStore.delete('a', 'x')
  await expectSeen(undefined, 1, undefined)
  await keyValueStore.put('a', 'x', { n: 2 })
  await expectSeen(undefined, 1, undefined, 2)
  // Clearing announces the box without a key, which has to reach the watchers of single keys too.
  await keyValueStore.clearBox('a')
  await expectSeen(undefined, 1, undefined, 2, undefined)
  watching.unsubscribe()
})

it('applies simultaneous changes to the latest stored record', async () => {
  await keyValueStore.put('a', 'x', { n: 1 })
  const add = { x: (current: JsonObject | undefined) => ({ n: Number(current?.n) + 1 }) }
  // The second store has its own connection wrapper, so only the database's transactions keep the
  // changes apart: 1 + 1 + 1 = 3.
  await Promise.all([keyValueStore.change('a', add), new KeyValueStore('test').change('a', add)])
  // Returning undefined leaves x at 3 and creates no record for the missing key.
  await keyValueStore.change('a', { x: () => undefined, missing: () => undefined })
  expect(await keyValueStore.getAll('a')).toEqual([{ n: 3 }])
})

it('without a database rejects reads, and reports that nothing was written', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('no', 'SecurityError')
  })
  // Needs a new store, because the shared one may already hold an open connection and never call
  // `open` again.
  const own = new KeyValueStore('test')
  expect(await own.put('a', 'x', { n: 1 })).toBe(false)
  await expect(own.getAll('a')).rejects.toThrow('no')
  vi.restoreAllMocks()
})

it('reports that nothing was written on a full phone, and keeps the stored records', async () => {
  await keyValueStore.put('a', 'x', { n: 1 })
  const { put } = IDBObjectStore.prototype
  // The browser undoes each transaction that needs space.
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...values) {
    // The real `put` is issued first, then its transaction is aborted. For `replaceAll` this also
    // undoes the deletion of x.
    const request = Reflect.apply(put, this, values)
    this.transaction.abort()
    return request
  })
  const results = [await keyValueStore.put('a', 'x', { n: 2 }), await keyValueStore.replaceAll('a', { y: { n: 3 } })]
  vi.restoreAllMocks()
  expect([results, await keyValueStore.getAll('a')]).toEqual([[false, false], [{ n: 1 }]])
})

it('reopens the database after the browser has closed it', async () => {
  const open = vi.spyOn(indexedDB, 'open')
  const own = new KeyValueStore('test')
  await own.put('a', 'x', { n: 1 })
  // The result of the first open request is the connection that the store is using.
  forceCloseDatabase(open.mock.results[0]?.value.result)
  await waitForPendingPromises()
  expect(await own.get('a', 'x')).toEqual({ n: 1 })
  // Once for the `put`, and once more for the `get` after the connection was closed.
  expect(open).toHaveBeenCalledTimes(2)
  open.mockRestore()
})
