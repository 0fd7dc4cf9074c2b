import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppConfig } from '../kernel/app_config'
import { ServiceWorkerRegistrar } from '../platform/service_worker_registrar'
import { PlayableVideoUrlProvider } from './playable_video_url_provider'

const token = {
  current: 'old' as string | undefined,
  refresh: vi.fn(async () => {
    token.current = 'new'
  }),
}
const requests: (readonly [url: string, authorization: string | null])[] = []
const { signal } = new AbortController()
let source: PlayableVideoUrlProvider

beforeEach(() => {
  token.current = 'old'
  requests.length = 0
  // Simulates a web view without service workers.
  vi.stubGlobal('navigator', {})
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const authorization = new Headers(init?.headers).get('authorization')
    requests.push([url, authorization])
    return new Response('video', { status: authorization === 'Bearer new' ? 200 : 403 })
  })
  source = new PlayableVideoUrlProvider(token as never, new ServiceWorkerRegistrar())
})
afterEach(() => void vi.unstubAllGlobals())

it('returns signed URLs unchanged, and detects when they have expired', async () => {
  const signed = `${AppConfig.mediaHost}/a.mp4?Signature=x`
  expect(await source.open(signed, signal)).toBe(signed)
  expect(await source.isExpired(signed)).toBe(true)
  expect(requests).toEqual([[signed, null]])
})

it('loads a whole video if there is no service worker, and renews a refused token', async () => {
  expect(await source.open('media/a.mp4', signal)).toMatch(/^blob:/)
  const address = `${AppConfig.mediaHost}/media/a.mp4`
  expect(requests).toEqual([
    [address, 'Bearer old'],
    [address, 'Bearer new'],
  ])
})

it('waits only once for a service worker that is still caching files', async () => {
  vi.useFakeTimers()
  const serviceWorker = Object.assign(new EventTarget(), {
    register: async () => ({}),
    getRegistration: async () => undefined,
    ready: new Promise(() => {}),
    startMessages: () => {},
  })
  vi.stubGlobal('navigator', { serviceWorker })
  const first = source.open('media/a.mp4', signal)
  await vi.advanceTimersByTimeAsync(2900)
  expect(requests).toEqual([])
  await vi.advanceTimersByTimeAsync(200)
  expect(await first).toMatch(/^blob:/)
  expect(await source.open('media/b.mp4', signal)).toMatch(/^blob:/)
  vi.useRealTimers()
})

it('sends the token only to the media host', async () => {
  const elsewhere = `${AppConfig.mediaHost}.example.com/a.mp4`
  expect(await source.open(elsewhere, signal)).toBe(elsewhere)
  expect(requests).toEqual([])
})
