import { expect, it } from 'vitest'
import type { DependencyGetter } from '../../kernel/scope'
import { KeyValueStore } from '../../storage/key_value_store'
import { ProfileUseCase } from './profile_use_case'
import { SessionTokenUseCase } from './session_token_use_case'
import { SignedInUserProvider } from './signed_in_user_provider'

it('describes the user to analytics without the profile if it can’t be loaded', async () => {
  const instances = new Map<unknown, unknown>([
    [SessionTokenUseCase, { accessToken: 'token' }],
    [ProfileUseCase, { getProfile: () => Promise.reject(new Error('on purpose')) }],
    [KeyValueStore, { getAll: async () => [{ isForeign: true }, {}, {}] }],
  ])
  const provider = new SignedInUserProvider((key => instances.get(key)) as DependencyGetter)
  expect(await provider.forAnalytics()).toEqual({ ownedCameras: 2, sharedCameras: 1 })
})
