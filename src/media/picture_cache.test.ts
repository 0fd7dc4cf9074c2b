import { afterEach, expect, it, vi } from 'vitest'
import { PictureCache } from './picture_cache'
import { maxCachedPictures } from './picture_cache_limits'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('deletes the older half of the images if the phone’s storage is full', async () => {
  const cached = new Map<string, Response>()
  let capacity = 4
  const put = async (key: string, picture: Response) => {
    if (cached.size >= capacity) throw new DOMException('full', 'QuotaExceededError')
    cached.set(key, picture)
  }
  const keys = async () => [...cached.keys()]
  vi.stubGlobal('caches', { open: async () => ({ put, keys, delete: async (key: string) => cached.delete(key) }) })
  const cache = new PictureCache()
  const write = (...names: string[]) =>
    Promise.all(names.map(name => cache.write(name, new Blob(['deer']), cache.owner)))
  await write('a', 'b', 'c', 'd')
  await write('e', 'f')
  await vi.waitFor(() => expect([...cached.keys()]).toEqual(['c', 'd']))
  await write('g')
  expect([...cached.keys()]).toEqual(['c', 'd', 'g'])
  capacity = 0
  await write('h')
  await vi.waitFor(() => expect([...cached.keys()]).toEqual(['g']))
})

it('doesn’t cache an image that arrives after its user has signed out', async () => {
  vi.useFakeTimers()
  const cached = new Map<string, Response>()
  const put = async (key: string, response: Response) => void cached.set(key, response)
  const match = async (key: string) => cached.get(key)?.clone()
  vi.stubGlobal('caches', { open: async () => ({ put, match }), delete: async () => cached.clear() })
  vi.stubGlobal('navigator', { storage: { getDirectory: async () => ({ removeEntry: async () => {} }) } })

  const cache = new PictureCache()
  const { owner } = cache
  await cache.write('a', new Blob(['deer']), owner)
  expect(await (await cache.read('a'))?.text()).toBe('deer')
  await cache.clear()
  await cache.write('b', new Blob(['fox']), owner)
  expect(cached.size).toBe(0)
  await cache.write('b', new Blob(['fox']), cache.owner)
  expect(cached.size).toBe(1)
})

it('treats images as missing while the cache doesn’t respond, and opens it again', async () => {
  vi.useFakeTimers()
  const silentCache = { match: () => new Promise(() => {}) }
  const open = vi.fn(async () => silentCache as object)
  vi.stubGlobal('caches', { open })
  const cache = new PictureCache()
  const readWithin = async (ms: number) => {
    const read = vi.fn()
    void cache.read('a').then(read)
    await vi.advanceTimersByTimeAsync(ms)
    return read.mock.calls
  }
  expect(await readWithin(2900)).toEqual([])
  await vi.advanceTimersByTimeAsync(100)
  // The user shouldn't wait as long for each image.
  expect(await readWithin(300)).toEqual([[undefined]])
  open.mockResolvedValue({ match: async () => new Response('deer') })
  expect(await readWithin(0)).toEqual([[expect.any(Blob)]])
})

it('doesn’t let a sign-out wait for long if the cache doesn’t respond', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('caches', { delete: () => new Promise(() => {}) })
  vi.stubGlobal('navigator', {})
  const cleared = expect(new PictureCache().clear()).rejects.toThrow('doesn’t respond')
  await vi.advanceTimersByTimeAsync(3000)
  await cleared
})

it('only keeps the newest images in browsers that can’t record when an image was used', async () => {
  vi.useFakeTimers()
  const kept = new Set(Array.from({ length: maxCachedPictures + 1 }, (_, index) => `old ${index}`))
  const cache = {
    put: async (key: string) => void kept.add(key),
    keys: async () => [...kept],
    delete: async (key: string) => kept.delete(key),
  }
  vi.stubGlobal('caches', { open: async () => cache })
  vi.stubGlobal('navigator', {})
  const pictures = new PictureCache()
  await pictures.write('new', new Blob(['deer']), pictures.owner)
  await vi.advanceTimersByTimeAsync(60_000)
  expect([...kept][0]).toBe('old 2')
  expect(kept.size).toBe(maxCachedPictures)
  expect(kept).toContain('new')
})
