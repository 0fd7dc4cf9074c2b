import { expect, it, vi } from 'vitest'
import { ImageCacheEvictionPolicy } from './image_cache_eviction'

const cache = { delete: vi.fn(async () => {}), deleteOldest: vi.fn(async () => {}) }

const denied = { getDirectory: () => Promise.reject(new DOMException('Refused')) }
const dataSaver = Object.assign(new EventTarget(), { saveData: true })

it.each([
  ['in a private window, where storage is denied', { storage: denied }],
  ['in a web view without a private file system', { storage: {} }],
  ['with Data Saver, which keeps the database closed', { storage: denied, connection: dataSaver }],
])('deletes the oldest images %s, also in a short visit', async (_, navigator) => {
  vi.useFakeTimers()
  cache.deleteOldest.mockClear()
  const Worker = vi.fn()
  vi.stubGlobal('navigator', navigator)
  vi.stubGlobal('Worker', Worker)
  const policy = new ImageCacheEvictionPolicy('jo', cache)
  policy.recordUse('picture')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(cache.deleteOldest).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(50_000)
  expect(Worker).not.toHaveBeenCalled()
  vi.useRealTimers()
})

function simulateWorker() {
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn(), terminate: vi.fn() })
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => ({}) } })
  vi.stubGlobal('Worker', function makeWorker() {
    return worker
  })
  const answer = (data: object) => worker.dispatchEvent(new MessageEvent('message', { data }))
  return { worker, answer }
}

it('deletes the oldest images if the browser can’t open the database, without trying again', async () => {
  vi.useFakeTimers()
  cache.deleteOldest.mockClear()
  const { worker, answer } = simulateWorker()
  const policy = new ImageCacheEvictionPolicy('jo', cache)
  policy.recordUse('picture')
  await vi.advanceTimersByTimeAsync(60_000)
  answer({ error: 'too old' })
  expect(cache.deleteOldest).toHaveBeenCalledTimes(1)
  policy.recordUse('another picture')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(cache.deleteOldest).toHaveBeenCalledTimes(2)
  expect(worker.postMessage).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})

it('starts its worker again if it has ended, but not after a sign-out', async () => {
  vi.useFakeTimers()
  const { worker, answer } = simulateWorker()
  const policy = new ImageCacheEvictionPolicy('jo', cache)
  const viewPicture = async () => {
    policy.recordUse('picture')
    await vi.advanceTimersByTimeAsync(60_000)
  }
  await viewPicture()
  answer({ evicted: [] })
  await viewPicture()
  expect(worker.terminate).toHaveBeenCalledTimes(1)
  await viewPicture()
  expect(worker.postMessage).toHaveBeenCalledTimes(3)
  policy.recordUse('picture')
  policy.dispose()
  await viewPicture()
  expect([worker.terminate.mock.calls.length, worker.postMessage.mock.calls.length]).toEqual([2, 3])
  vi.useRealTimers()
})
