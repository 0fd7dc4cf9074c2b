import { afterEach, expect, it, vi } from 'vitest'
import { PictureCache } from './picture_cache'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('doesn’t cache an image that arrives after its user has signed out', async () => {
  vi.useFakeTimers()
  const kept = new Map<string, Response>()
  const put = async (key: string, answer: Response) => void kept.set(key, answer)
  const match = async (key: string) => kept.get(key)?.clone()
  vi.stubGlobal('caches', { open: async () => ({ put, match }), delete: async () => kept.clear() })
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => ({ removeEntry: async () => {} }) } })

  const cache = new PictureCache()
  const { owner } = cache
  await cache.write('a', new Blob(['deer']), owner)
  expect(await (await cache.read('a'))?.text()).toBe('deer')
  await cache.clear()
  await cache.write('b', new Blob(['fox']), owner)
  expect(kept.size).toBe(0)
  await cache.write('b', new Blob(['fox']), cache.owner)
  expect(kept.size).toBe(1)
})
