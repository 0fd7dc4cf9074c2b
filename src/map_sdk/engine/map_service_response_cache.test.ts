import { afterEach, expect, it, vi } from 'vitest'
import { MapServiceResponseCache } from './map_service_response_cache'

afterEach(() => vi.unstubAllGlobals())

/** Minimal version of the browser's cache storage. Requests have absolute URLs, as in browsers. */
function stubCaches() {
  const stored = new Map<string, Response>()
  const put = vi.fn(async (url: string, response: Response) => void stored.set(url, response))
  const cache = {
    put,
    keys: async () => [...stored.keys()].map(url => ({ url })),
    match: async (url: string) => stored.get(url)?.clone(),
    delete: async (url: string) => stored.delete(url),
  }
  vi.stubGlobal('caches', { open: async () => cache, delete: async () => stored.clear() })
  return { put }
}

/** Creates a cache that uses the browser cache of a signed-in user. */
function createCache(): MapServiceResponseCache {
  const cache = new MapServiceResponseCache(2)
  cache.moveTo('of Jo')
  return cache
}

const textsOf = (cache: MapServiceResponseCache, urls: readonly string[]) =>
  Promise.all(urls.map(async url => (await cache.get(url))?.text()))

it('returns responses after a restart, replaces the oldest tile first, and returns nothing after a sign-out', async () => {
  stubCaches()
  const cache = createCache()
  const add = (url: string, text: string) => cache.add(url, new Blob([text]), new Headers({ Expires: 'soon' }))
  await add('style', 'style')
  await add('/1/0/0', 'old')
  await add('/1/0/1', 'b')
  // Adding a response again makes it the newest one.
  await add('/1/0/0', 'new')
  await add('/1/1/1', 'c')
  expect((await cache.get('/1/0/0'))?.headers.get('Expires')).toBe('soon')
  const restarted = createCache()
  const urls = ['style', '/1/0/0', '/1/0/1', '/1/1/1']
  expect(await textsOf(restarted, urls)).toEqual(['style', 'new', undefined, 'c'])
  restarted.moveTo(undefined)
  expect(await textsOf(restarted, urls)).toEqual([undefined, undefined, undefined, undefined])
})

it('works without a cache if the phone’s storage is full or missing', async () => {
  stubCaches().put.mockRejectedValue(new Error('full'))
  const full = createCache()
  await full.add('a', new Blob(['a']), new Headers())
  expect(await full.get('a')).toBeUndefined()
  vi.stubGlobal('caches', undefined)
  const missing = createCache()
  await missing.add('a', new Blob(['a']), new Headers())
  expect(await missing.get('a')).toBeUndefined()
})
