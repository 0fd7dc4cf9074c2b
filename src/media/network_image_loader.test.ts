/*
 * Runs the loader with a cache in memory, a fake token and a `fetch` whose requests stay open
 * until a test answers them with a status. Each request is recorded in `requests` in the order of
 * sending, so the tests can check order, headers and repeats by index. The clock is fake: retries
 * and the end of unused downloads happen only when a test advances it. All of this shared state is
 * reset before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppConfig } from '../kernel/app_config'
import { NetworkImageLoader } from './network_image_loader'
import type { RequestPriority } from './request_priority'

const cachedImages = new Map<string, Blob>()
const cache = {
  read: async (key: string) => cachedImages.get(key),
  write: async (key: string, picture: Blob) => void cachedImages.set(key, picture),
}
const token = { current: 'old' as string | undefined, refresh: vi.fn() }
const requests: {
  url: string
  authorization: string | null
  cache: RequestCache | undefined
  signal: AbortSignal | null | undefined
  answer: (status: number) => void
}[] = []
let loader: NetworkImageLoader

beforeEach(() => {
  vi.useFakeTimers()
  cachedImages.clear()
  requests.length = 0
  token.current = 'old'
  token.refresh.mockReset().mockImplementation(async () => {
    // The token changes one step later, so several requests refused together can still see the old
    // one and each ask for a refresh. The test therefore doesn't expect exactly one call.
    await Promise.resolve()
    token.current = 'new'
  })
  loader = new NetworkImageLoader(token as never, cache as never)
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    const authorization = new Headers(init?.headers).get('authorization')
    return new Promise<Response>((resolve, reject) => {
      const answer = (status: number) => resolve(new Response(status === 200 ? 'picture' : '', { status }))
      // Like the real `fetch`, rejects when aborted; otherwise the promise of an ended download
      // would stay open.
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason))
      requests.push({ url, authorization, cache: init?.cache, signal: init?.signal, answer })
    })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Lets pending promise steps run without moving the clock, so whatever happens after it didn't
 * wait for a retry delay.
 */
const settle = () => vi.advanceTimersByTimeAsync(0)
const load = (
  name: string,
  group: RequestPriority['group'] = 'gallery',
  order = 0,
  signal = new AbortController().signal,
) => loader.load(`${AppConfig.mediaHost}/${name}`, { group, order }, signal)

it('doesn’t cache the page of a captive portal as an image', async () => {
  // The leading line break matters: the check skips white space before it looks for `<`. A
  // response made from a string isn't typed as an image, so its content is examined.
  vi.stubGlobal('fetch', async () => new Response('\n<!DOCTYPE html><title>Welcome to our lodge</title>'))
  await expect(load('a')).rejects.toMatchObject({ kind: 'unreachable' })
  expect(cachedImages.size).toBe(0)
})

it('runs ten requests at once, then those with the highest priority', async () => {
  // These take up all ten places, so the later ones have to queue.
  for (let index = 0; index < 10; index++) void load(`first${index}`)
  const abortController = new AbortController()
  const dropped = load('dropped', 'panoramicPage', 0, abortController.signal)
  void load('third', 'home', -3)
  void load('second', 'home', -1)
  void load('last', 'prefetch')
  void load('next', 'mediaDetails', -5)
  abortController.abort()
  await expect(dropped).rejects.toMatchObject({ kind: 'cancelled' })
  await settle()
  expect(requests).toHaveLength(10)
  for (let index = 0; index < 4; index++) {
    requests[index]?.answer(200)
    // Each answer frees one place, and the next request starts before another place becomes free.
    // So the order in `requests` is the order in which the queue chose.
    await settle()
  }
  // The group counts before the order: `next` comes first despite its -5. Within `home`, the
  // higher order wins, -1 before -3. The aborted one never reached `fetch`.
  expect(requests.slice(10).map(({ url }) => url.split('/').at(-1))).toEqual(['next', 'second', 'third', 'last'])
})

it('renews the token for refused requests, and repeats them', async () => {
  const pictures = Promise.all([load('a'), load('b'), load('c')])
  await settle()
  for (const { answer } of [...requests]) answer(403)
  await settle()
  expect(token.refresh).toHaveBeenCalled()
  // The first three requests carried the old token. Their repeats are sent without the clock
  // moving, so a refusal doesn't go through the delayed retries.
  expect(requests.slice(3).map(({ authorization }) => authorization)).toEqual(Array(3).fill('Bearer new'))
  for (const { answer } of requests.slice(3)) answer(200)
  expect(await pictures).toHaveLength(3)
})

it('sends the token only to the media host, and only if the URL isn’t signed', async () => {
  const { signal } = new AbortController()
  // Begins with the same characters as the media host but names a different one, so comparing only
  // the beginning would send the token there. The port is removed below because a host name can't
  // continue after it.
  const other = `${AppConfig.mediaHost}.other.test/a.jpg`
  void loader.load(other.replace(':4402', ''), { group: 'home', order: 0 }, signal)
  void load('a')
  void load('b?version=2')
  void load('c?Expires=1&Signature=1')
  await settle()
  expect(requests.map(({ authorization }) => authorization)).toEqual([null, 'Bearer old', 'Bearer old', null])
})

it('keeps images out of the browser’s own cache, which a sign-out doesn’t clear', async () => {
  void load('a')
  await settle()
  expect(requests.map(({ cache }) => cache)).toEqual(['no-store'])
})

it('retries a failed request after increasing delays, and caches the image', async () => {
  const picture = load('a.jpg?signature=1')
  await settle()
  requests[0]?.answer(500)
  // The first delay is 1000 ms plus up to 1000 at random, so it is over after 2000.
  await vi.advanceTimersByTimeAsync(2000)
  requests[1]?.answer(500)
  // The second delay is 2000 ms plus up to 1000: nothing may be sent after 1900, but after 3100 in
  // total the third request must be out.
  await vi.advanceTimersByTimeAsync(1900)
  expect(requests).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(1200)
  requests[2]?.answer(200)
  expect(await (await picture).text()).toBe('picture')
  // Differs only in its signature, which isn't part of the cache key, so it comes from the cache
  // and the count stays at three.
  await load('a.jpg?signature=2')
  expect(requests).toHaveLength(3)
})

it.each([
  ['without a connection', { kind: 'unreachable' }, () => Promise.reject(new TypeError('Failed to fetch'))],
  ['for an expired link', { status: 400 }, async () => new Response('', { status: 400 })],
  ['for a missing image', { status: 404 }, async () => new Response('', { status: 404 })],
  ['for an empty file', { kind: 'unreadable' }, async () => new Response('')],
])('doesn’t retry %s', async (_, failure, respond) => {
  const fetch = vi.fn(respond)
  vi.stubGlobal('fetch', fetch)
  // The clock isn't advanced, so if the loader did retry, it would be stuck in its delay and this
  // rejection wouldn't arrive.
  await expect(load('a?signature=1')).rejects.toMatchObject(failure)
  expect(fetch).toHaveBeenCalledOnce()
})

it('downloads an image once for several callers, even if their URLs are signed differently', async () => {
  const leaving = new AbortController()
  const first = load('a.jpg?signature=1', 'gallery', 0, leaving.signal)
  await settle()
  // Joins the running download before `load` first waits for anything, so the download already has
  // a second caller when the first one leaves.
  const second = load('a.jpg?signature=2')
  leaving.abort()
  await expect(first).rejects.toMatchObject({ kind: 'cancelled' })
  await vi.advanceTimersByTimeAsync(5000)
  expect(requests).toHaveLength(1)
  // The first signature has expired meanwhile.
  requests[0]?.answer(400)
  // Without any delay, the same download goes on with the URL of the remaining caller.
  await settle()
  requests[1]?.answer(200)
  expect(await (await second).text()).toBe('picture')
  expect(requests.map(({ url }) => url.split('?')[1])).toEqual(['signature=1', 'signature=2'])
})

it('ends a download that nobody has needed for a second, and later starts it again', async () => {
  const swipePast = async () => {
    const shown = new AbortController()
    // The abort rejects this promise, and without the `catch` it would count as an unhandled
    // rejection.
    load('a', 'mediaDetails', 0, shown.signal).catch(() => {})
    await settle()
    shown.abort()
    await vi.advanceTimersByTimeAsync(900)
  }
  await swipePast()
  await swipePast()
  // One request for both swipes: the second came 900 ms after the first abort, joined the download
  // and restarted the second of grace. By now 1800 ms have passed, but only 900 since the last
  // abort.
  expect(requests.map(({ signal }) => signal?.aborted)).toEqual([false])
  await vi.advanceTimersByTimeAsync(100)
  expect(requests.map(({ signal }) => signal?.aborted)).toEqual([true])
  // The ended download has been removed from the loader's map, so this starts a new request
  // instead of joining an aborted one.
  const picture = load('a')
  await settle()
  requests[1]?.answer(200)
  expect(await (await picture).text()).toBe('picture')
})
