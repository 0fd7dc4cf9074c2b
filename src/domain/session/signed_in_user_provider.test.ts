import { expect, it } from 'vitest'
import { SignedInUserProvider } from './signed_in_user_provider'

it('describes the user to analytics without the profile if it can’t be loaded', async () => {
  const tokens = { read: async () => undefined, getStoredUserId: async () => undefined }
  const profile = { getProfile: () => Promise.reject(new Error('on purpose')) }
  const database = { getAll: async () => [{ isForeign: true }, {}, {}] }
  const provider = new SignedInUserProvider({
    cloud: { isDemoMode: false },
    tokens,
    session: { accessToken: 'token' },
    profile,
    userFolder: { current: { value: { database } } },
  } as never)
  expect(await provider.forAnalytics()).toEqual({ ownedCameras: 2, sharedCameras: 1 })
})
