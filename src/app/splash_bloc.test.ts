/*
 * Tests when a start without a signed-in user resets analytics: only if the device had a user
 * before. The stubs hold no lock and no refresh token, so `start` ends with `restoreFail` before
 * it needs `auth`, which is therefore left out.
 */
import { expect, it, vi } from 'vitest'
import { SplashBloc } from './splash_bloc'

it.each([
  { hadUser: false, resets: 0 },
  { hadUser: true, resets: 1 },
])(
  'forgets the analytics of a former user, but not those from before the first sign-up: %o',
  async ({ hadUser, resets }) => {
    const analytics = { reset: vi.fn(async () => {}) }
    const done = async () => {}
    const start = new SplashBloc({
      userFolder: { restore: done, current: {}, hadUser },
      analytics,
      pushService: { reset() {} },
      accountDeletion: { deletePendingPayments: done },
      clearCache: { clearAll: done },
      tokens: { isLocked: async () => false, read: done },
      configuration: { init: done },
      secureStore: { read: async () => 'date' },
      deviceInfo: { load: done },
      attribution: { start: done, logEvent() {} },
      flags: { startWithinLimit: done },
      appVersion: { isUpdateRequired: async () => false },
    } as never).start(() => {})
    expect(await start).toBe('restoreFail')
    // `start` doesn't wait for this cleanup, but the cleanup calls `reset` before its first
    // `await`, so the count is already final here.
    expect(analytics.reset).toHaveBeenCalledTimes(resets)
  },
)
