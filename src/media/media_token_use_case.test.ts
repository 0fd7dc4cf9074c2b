import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Gatekeeper } from '../diagnostics/feature_flags/gatekeeper'
import type { AppLifeCycleState } from '../platform/life_cycle'
import { refreshTokenStorageKey } from '../platform/secure_store'
import { MediaTokenExpiryScheduler } from './media_token_expiry_scheduler'
import { MediaTokenUseCase, mediaTokenStorageKey } from './media_token_use_case'

const texts = new Map<string, string>()
const store = {
  read: async (key: string) => texts.get(key),
  write: async (key: string, text?: string) => void (text === undefined ? texts.delete(key) : texts.set(key, text)),
}
const send = vi.fn()
let token: MediaTokenUseCase

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'performance'] })
  texts.clear()
  send.mockReset()
  token = new MediaTokenUseCase({ send } as never, store as never)
})
afterEach(() => void vi.useRealTimers())

const respondWith = (livesMs: number) =>
  send.mockImplementation(async () => ({
    accessToken: `t${send.mock.calls.length}`,
    expiredUnixTime: Date.now() + livesMs,
  }))

function startScheduler(state = new BehaviorSubject<AppLifeCycleState>('resumed')) {
  const gatekeeper = new Gatekeeper()
  gatekeeper.install(new Map([['cloudfront_shorten_media_url', true]]))
  return new MediaTokenExpiryScheduler(token, gatekeeper, { state })
}

it('sends one request for all callers, and no other for five seconds', async () => {
  respondWith(3_600_000)
  await Promise.all(Array.from({ length: 10 }, () => token.refresh({ force: true })))
  await token.refresh({ force: true })
  expect(send).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(5000)
  await token.refresh()
  expect(send).toHaveBeenCalledOnce()
  await token.refresh({ force: true })
  expect(token.current).toBe('t2')
})

it('uses the stored token after a restart', async () => {
  respondWith(3_600_000)
  texts.set(refreshTokenStorageKey, 'refresh')
  await token.refresh()
  const restarted = new MediaTokenUseCase({ send } as never, store as never)
  await restarted.refresh()
  expect([restarted.current, send.mock.calls.length]).toEqual(['t1', 1])
})

it('keeps the old token when the server fails, and retries later', async () => {
  respondWith(700_000)
  const scheduler = startScheduler()
  await vi.advanceTimersByTimeAsync(0)
  send.mockRejectedValue(new Error('down'))
  await vi.advanceTimersByTimeAsync(102_500)
  expect([token.current, send.mock.calls.length]).toEqual(['t1', 3])
  await vi.advanceTimersByTimeAsync(125_000)
  expect(send).toHaveBeenCalledTimes(5)
  scheduler.dispose()
})

it('doesn’t renew short-lived tokens in quick succession', async () => {
  respondWith(300_000)
  const scheduler = startScheduler()
  await vi.advanceTimersByTimeAsync(119_000)
  expect(send).toHaveBeenCalledTimes(1)
  scheduler.dispose()
})

it('renews nothing while the app is in the background', async () => {
  respondWith(700_000)
  const state = new BehaviorSubject<AppLifeCycleState>('resumed')
  const scheduler = startScheduler(state)
  await vi.advanceTimersByTimeAsync(0)
  state.next('paused')
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(send).toHaveBeenCalledOnce()
  state.next('resumed')
  await vi.advanceTimersByTimeAsync(0)
  expect(send).toHaveBeenCalledTimes(2)
  scheduler.dispose()
})

it.each([
  ['a remembered user', 'refresh', 't1'],
  ['a locked session', 'sealed:abc', undefined],
  ['a guest', undefined, undefined],
])('stores the token of %s only if it may be restored at the next start', async (_, session, stored) => {
  if (session) texts.set(refreshTokenStorageKey, session)
  respondWith(3_600_000)
  await token.refresh()
  expect([token.current, texts.get(mediaTokenStorageKey)]).toEqual(['t1', stored])
})
