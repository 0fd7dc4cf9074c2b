import { expect, it, vi } from 'vitest'
import { ImageCacheEvictionPolicy } from './image_cache_eviction'

it('records nothing in a private window, where storage is denied, and has nothing to clear', async () => {
  vi.useFakeTimers()
  const getDirectory = () => Promise.reject(new DOMException('Refused', 'SecurityError'))
  const Worker = vi.fn()
  vi.stubGlobal('navigator', { storage: { getDirectory } })
  vi.stubGlobal('Worker', Worker)
  const policy = new ImageCacheEvictionPolicy(async () => {})
  policy.recordUse('picture')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(Worker).not.toHaveBeenCalled()
  await expect(policy.clear()).resolves.toBeUndefined()
  vi.useRealTimers()
})

it('waits until its worker has cleared the records', async () => {
  vi.useFakeTimers()
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn() })
  const answer = (data: object) => worker.dispatchEvent(new MessageEvent('message', { data }))
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => ({}) } })
  vi.stubGlobal('Worker', function makeWorker() {
    return worker
  })
  const policy = new ImageCacheEvictionPolicy(async () => {})
  policy.recordUse('picture')
  await vi.advanceTimersByTimeAsync(60_000)
  let isOver = false
  const cleared = policy.clear().then(() => {
    isOver = true
  })
  answer({ evicted: [] })
  await vi.advanceTimersByTimeAsync(100)
  expect(isOver).toBe(false)
  answer({ isCleared: true })
  await cleared
  vi.useRealTimers()
})
