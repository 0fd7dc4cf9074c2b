import { expect, it, vi } from 'vitest'
import { ImageCacheEvictionPolicy } from './image_cache_eviction'

it('records nothing in a private window, where storage is denied, and has nothing to clear', async () => {
  vi.useFakeTimers()
  const getDirectory = () => Promise.reject(new DOMException('Refused', 'SecurityError'))
  const Worker = vi.fn()
  vi.stubGlobal('navigator', { storage: { getDirectory } })
  vi.stubGlobal('Worker', Worker)
  const ledger = new ImageCacheEvictionPolicy(async () => {})
  ledger.note('picture')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(Worker).not.toHaveBeenCalled()
  await expect(ledger.clear()).resolves.toBeUndefined()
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
  const ledger = new ImageCacheEvictionPolicy(async () => {})
  ledger.note('picture')
  await vi.advanceTimersByTimeAsync(60_000)
  let isOver = false
  const cleared = ledger.clear().then(() => {
    isOver = true
  })
  answer({ evicted: [] })
  await vi.advanceTimersByTimeAsync(100)
  expect(isOver).toBe(false)
  answer({ isCleared: true })
  await cleared
  vi.useRealTimers()
})
