import { afterEach, expect, it, vi } from 'vitest'
import { PictureCache } from './picture_cache'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('deletes the older half of the images if the phone’s storage is full', async () => {
  const kept = new Map<string, Response>()
  let capacity = 4
  const put = async (key: string, picture: Response) => {
    if (kept.size >= capacity) throw new DOMException('full', 'QuotaExceededError')
    kept.set(key, picture)
  }
  const keys = async () => [...kept.keys()]
  vi.stubGlobal('caches', { open: async () => ({ put, keys, delete: async (key: string) => kept.delete(key) }) })
  const cache = new PictureCache()
  const write = (...names: string[]) =>
    Promise.all(names.map(name => cache.write(name, new Blob(['deer']), cache.owner)))
  await write('a', 'b', 'c', 'd')
  await write('e', 'f')
  await vi.waitFor(() => expect([...kept.keys()]).toEqual(['c', 'd']))
  await write('g')
  expect([...kept.keys()]).toEqual(['c', 'd', 'g'])
  capacity = 0
  await write('h')
  await vi.waitFor(() => expect([...kept.keys()]).toEqual(['g']))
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
