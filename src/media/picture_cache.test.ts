import { afterEach, expect, it, vi } from 'vitest'
import { PictureCache } from './picture_cache'
import { maxCachedPictures } from './picture_cache_limits'

const folder = { name: 'jo', nameOf: (what: string) => what }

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
  const cache = new PictureCache(folder)
  const write = (...names: string[]) => Promise.all(names.map(name => cache.write(name, new Blob(['deer']))))
  await write('a', 'b', 'c', 'd')
  // Both writes fail, but they share one clean-up: ceil(4 / 2) = 2 images go, `a` and `b`. The
  // failed images aren't written again.
  await write('e', 'f')
  // `write` doesn't wait for the clean-up it starts, hence the polling.
  await vi.waitFor(() => expect([...cached.keys()]).toEqual(['c', 'd']))
  await write('g')
  expect([...cached.keys()]).toEqual(['c', 'd', 'g'])
  capacity = 0
  await write('h')
  // Half of three is rounded up, so `c` and `d` go and only `g` stays.
  await vi.waitFor(() => expect([...cached.keys()]).toEqual(['g']))
})

it('treats images as missing while the cache doesn’t respond, and opens it again', async () => {
  vi.useFakeTimers()
  const silentCache = { match: () => new Promise(() => {}) }
  const open = vi.fn(async () => silentCache as object)
  vi.stubGlobal('caches', { open })
  const cache = new PictureCache(folder)
  const readWithin = async (ms: number) => {
    const read = vi.fn()
    void cache.read('a').then(read)
    await vi.advanceTimersByTimeAsync(ms)
    return read.mock.calls
  }
  expect(await readWithin(2900)).toEqual([])
  // Completes the usual limit of 3000 ms. The read resolves to undefined, and from then on a limit
  // of 300 ms applies.
  await vi.advanceTimersByTimeAsync(100)
  // The user shouldn't wait as long for each image.
  expect(await readWithin(300)).toEqual([[undefined]])
  // Takes effect because a silent cache is forgotten after each failed read, so the next read
  // calls `open` again.
  open.mockResolvedValue({ match: async () => new Response('deer') })
  expect(await readWithin(0)).toEqual([[expect.any(Blob)]])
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
  const pictures = new PictureCache(folder)
  await pictures.write('new', new Blob(['deer']))
  await vi.advanceTimersByTimeAsync(60_000)
  // With the new image there are two more than allowed, so the first two in insertion order, `old
  // 0` and `old 1`, are deleted.
  expect([...kept][0]).toBe('old 2')
  expect(kept.size).toBe(maxCachedPictures)
  expect(kept).toContain('new')
})
