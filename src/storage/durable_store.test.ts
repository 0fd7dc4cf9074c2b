/*
 * Runs several store instances against one shared IndexedDB database, with a list of numbers as
 * the record. Nothing here clears that record between tests: the first relies on it being absent,
 * and the later ones begin by writing the state they need.
 */
import { expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import { type DurableRecord, DurableStore } from './durable_store'

const payments: DurableRecord<readonly number[]> = { key: 'payments', kind: z.array(z.number()), byDefault: [] }

it('keeps simultaneous changes of two windows, and shares them after a restart', async () => {
  const [window, otherWindow] = [new DurableStore(), new DurableStore()]
  await Promise.all([
    window.change(payments, all => [...all, 1]),
    otherWindow.change(payments, all => [...all, 2]),
    window.change(payments, all => [...all, 3]),
  ])
  // Sorted because the order in which the two windows' transactions run is not part of the
  // promise.
  expect([...(await new DurableStore().read(payments))].sort()).toEqual([1, 2, 3])
})

it('rejects and changes nothing if the record can’t be stored', async () => {
  const durableStore = new DurableStore()
  await durableStore.set(payments, [1])
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  await expect(durableStore.set(payments, [])).rejects.toThrow('full')
  put.mockRestore()
  expect(await durableStore.read(payments)).toEqual([1])
})

it('replaces an invalid stored value by the default', async () => {
  const durableStore = new DurableStore()
  // The loose `kind` only gets the string past the type check; `change` parses the current value,
  // not the new one.
  await durableStore.set({ ...payments, kind: z.any() }, 'broken')
  expect(await durableStore.read(payments)).toEqual([])
})

it('applies a change once if the connection breaks just after it was stored', async () => {
  const durableStore = new DurableStore()
  await durableStore.set(payments, [1])
  const { transaction } = IDBDatabase.prototype
  // Only the first transaction is altered. The change is committed but looks failed, so it runs
  // again and finds [1, 2] already stored; without that comparison the result would be [1, 2, 2].
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementationOnce(function (this: IDBDatabase, ...args) {
    const stored = transaction.apply(this, args)
    const { addEventListener } = stored
    // Reports the end of the transaction as a failure.
    stored.addEventListener = (type: string, listener: EventListener) =>
      addEventListener.call(stored, { complete: 'abort', abort: 'complete' }[type] ?? type, listener)
    return stored
  })
  expect(await durableStore.change(payments, all => [...all, 2])).toEqual([1, 2])
  expect(await durableStore.read(payments)).toEqual([1, 2])
})
