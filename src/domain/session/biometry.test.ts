/*
 * Tests biometric unlocking with the real token storage, user folder and preferences on top of
 * in-memory stores. Calling `startApp` again within a test acts as a restart: the objects are new,
 * but `secureStore` and `storage` keep their contents. Setting `refusal` makes the replaced screen
 * lock fail, and `isFull` makes the secure store reject writes.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { mediaTokenStorageKey } from '../../media/media_token_use_case'
import type { ScreenLockEncryptionKeyFailure } from '../../platform/screen_lock'
import { InMemorySynchronousStorage } from '../../platform/synchronous_storage'
import { deriveEncryptionKey } from '../../platform/text_encryption'
import type { DurableStore } from '../../storage/durable_store'
import { InMemoryDurableStore } from '../../storage/in_memory_durable_store'
import { PreferenceStore } from '../../storage/preference_store'
import { UserFolder } from '../../storage/user_folder'
import { InMemorySecureStore } from '../../testing/in_memory_secure_store'
import { BiometryUseCase } from './biometry_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'

const session = { accessToken: 'access-1', refreshToken: 'refresh-1', password: 'Secret#1' }
/**
 * Same order as the guest test reads them: `slice(1)` leaves the refresh token and the password.
 */
const secrets = ['access-1', 'refresh-1', 'Secret#1']
/**
 * Has to match `ScreenLockEncryptionKeyId`, because `unlock` validates the stored JSON before it
 * opens the key.
 */
const locked = { credentialId: 'aWQ=', salt: 'c2FsdA==' }

let secureStore: InMemorySecureStore
let storage: InMemorySynchronousStorage
let refusal: ScreenLockEncryptionKeyFailure | undefined

/** Replaces the phone's screen lock. Always returns the same encryption key, unless `refusal` is set. */
const screenLock = {
  // The phone itself offers unlocking in every test, so `isOffered: false` can only come from the
  // remembered user agent.
  isOffered: async () => true,
  makeKey: async () => refusal ?? { locked, key: await deriveEncryptionKey(new TextEncoder().encode('secret')) },
  open: async () => refusal ?? deriveEncryptionKey(new TextEncoder().encode('secret')),
}

/** Starts the app. If nobody was signed in before, a user with the tokens of `session` signs in. */
async function startApp({ isGuest = false } = {}) {
  // Everything is built anew, so an encryption key held in memory by an earlier start is gone, and
  // the credentials have to be unlocked again.
  const preferences = new PreferenceStore(storage)
  const durableStore = new InMemoryDurableStore(storage) as unknown as DurableStore
  const userFolder = new UserFolder({ durableStore, secureStore, storage, preferences })
  const tokens = new TokenStorageUseCase(userFolder)
  const otherWindows = { notifyUserChanged() {} }
  const biometry = new BiometryUseCase({ screenLock, userFolder, tokens, preferences, otherWindows } as never)
  // Restoring comes first: if it finds a remembered user, the sign-in below is skipped, and the
  // stored credentials stay as the previous start left them.
  await userFolder.restore()
  if (!userFolder.current.value) {
    await userFolder.enter('jo@x.com', async () => {})
    // Set before the tokens are written, so that a guest's credentials stay out of the secure
    // store.
    tokens.setGuest(isGuest)
    await tokens.write(session)
    await userFolder.remember(!isGuest)
  }
  return { userFolder, tokens, biometry }
}

const getStoredText = () => [...secureStore.texts.values()].join('\n')

beforeEach(() => {
  secureStore = new InMemorySecureStore()
  storage = new InMemorySynchronousStorage()
  refusal = undefined
  vi.stubGlobal('navigator', {})
})
afterEach(() => vi.unstubAllGlobals())

it('encrypts the credentials, and makes them readable at the next start after unlocking', async () => {
  const first = await startApp()
  await first.userFolder.current.value?.secureStore.write(mediaTokenStorageKey, 'media-1')
  await first.biometry.turnOn()
  // A renewed token is encrypted without asking the user again.
  await first.tokens.write({ refreshToken: 'refresh-2' })
  // The media token is absent for another reason than the rest: `turnOn` removes it instead of
  // encrypting it.
  for (const secret of [...secrets, 'refresh-2', 'media-1']) expect(getStoredText()).not.toContain(secret)

  const { tokens, biometry } = await startApp()
  // Locked credentials read as undefined rather than failing.
  expect([await tokens.isLocked(), await tokens.read('refreshToken')]).toEqual([true, undefined])
  refusal = 'refused'
  // A refused attempt must leave the stored credentials intact, since the next one has to succeed
  // with them.
  expect(await biometry.unlock()).toBe('refused')
  refusal = undefined
  expect(await biometry.unlock()).toBe('done')
  expect(await tokens.read('refreshToken')).toBe('refresh-2')
  await biometry.turnOff()
  // `turnOff` writes the credentials back as plain text, including the token renewed in the
  // meantime.
  expect(getStoredText()).toContain('refresh-2')
  expect(await (await startApp()).tokens.isLocked()).toBe(false)
})

it('also protects the session of a guest', async () => {
  const { biometry } = await startApp({ isGuest: true })
  // Before unlocking is turned on, only the email address of a guest is stored. `turnOn` then
  // remembers the user, which is why the next start finds a session.
  expect(getStoredText()).toBe('jo@x.com')
  await biometry.turnOn()
  const next = await startApp()
  expect(await next.tokens.isLocked()).toBe(true)
  await next.biometry.unlock()
  expect(await Promise.all([next.tokens.read('refreshToken'), next.tokens.read('password')])).toEqual(secrets.slice(1))
})

it('keeps the session if the screen lock provides no keys, and stops offering to unlock', async () => {
  const { tokens, biometry } = await startApp()
  // Of the failures, `missing` is the one that makes `turnOn` remember the browser's user agent.
  refusal = 'missing'
  expect(await biometry.turnOn()).toBe('missing')
  expect(biometry.model.value).toEqual({ isOffered: false, isEnabled: false })
  // A different user agent no longer equals the remembered one, so the screen lock is asked again.
  vi.stubGlobal('navigator', { userAgent: 'the next version' })
  expect(await biometry.refresh()).toEqual({ isOffered: true, isEnabled: false })
  expect(await tokens.read('refreshToken')).toBe('refresh-1')
})

it.each([
  ['turned on', true],
  ['turned off', false],
])('can’t be %s while the phone’s storage is full: the session stays as it is', async (_, willBeOn) => {
  const { tokens, biometry } = await startApp()
  if (!willBeOn) await biometry.turnOn()
  // A copy, because the store changes its own map in place.
  const before = new Map(secureStore.texts)
  secureStore.isFull = true
  expect(await (willBeOn ? biometry.turnOn() : biometry.turnOff())).toBe('full')
  // The entry for the screen lock key must not be left behind or lost either, or it would no
  // longer fit the credentials.
  expect(secureStore.texts).toEqual(before)
  expect(await tokens.read('refreshToken')).toBe('refresh-1')
  secureStore.isFull = false
  const next = await startApp()
  // The next start shows the state before the failed change: unlocked if turning on failed, locked
  // if turning off failed.
  expect(await next.tokens.isLocked()).toBe(!willBeOn)
})

it('is offered once a day, and again after a sign-in with the password', async () => {
  const { userFolder, tokens, biometry } = await startApp()
  expect(await biometry.shouldOffer()).toBe(true)
  await biometry.markAsAsked()
  expect(await biometry.shouldOffer()).toBe(false)
  // The phone's clock was ahead, and was corrected.
  await userFolder.writeKept('biometryRequestedKey', new Date(Date.now() + 1e10).toISOString())
  // The stored time is 1e10 ms ahead, about 116 days. It must not hold back the offer until then.
  expect(await biometry.shouldOffer()).toBe(true)
  await biometry.turnOn()
  // Same order as in a sign-in: `reset` first, then the new tokens. `reset` forgets the last offer
  // only if a key is stored, so `turnOn` has to come before it. The tokens written afterwards are
  // stored unencrypted.
  await biometry.reset()
  await tokens.write(session)
  expect([await biometry.shouldOffer(), await tokens.isLocked()]).toEqual([true, false])
})
