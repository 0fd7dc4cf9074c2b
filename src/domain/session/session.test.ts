import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import * as z from 'zod/mini'
import { defineApiCall } from '../../cloud/api_call'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { CrashReporter, InMemoryCrashReporter } from '../../diagnostics/crash_reporter'
import { CurrentUserProvider } from '../../diagnostics/current_user'
import { InMemoryProductAnalytics, ProductAnalytics } from '../../diagnostics/product_analytics'
import { AppConfig } from '../../kernel/app_config'
import { Router } from '../../kernel/router'
import { DependencyScope } from '../../kernel/scope'
import { AppLifeCycle, type AppLifeCycleState } from '../../platform/life_cycle'
import { ChannelProvider } from '../../platform/native_app_bridge'
import { PhoneNetworkStatus } from '../../platform/network'
import { InMemoryPushNotificationService, PushNotificationService } from '../../platform/push_service'
import { SecureStore } from '../../platform/secure_store'
import { InMemorySynchronousStorage, SynchronousStorage } from '../../platform/synchronous_storage'
import { deriveEncryptionKey } from '../../platform/text_encryption'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { DurableStore } from '../../storage/durable_store'
import { InMemoryDurableStore } from '../../storage/in_memory_durable_store'
import { definePreferenceKeptAfterSignOut, defineUserPreference } from '../../storage/preference_store'
import { UserFolder } from '../../storage/user_folder'
import { InMemorySecureStore } from '../../testing/in_memory_secure_store'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { AuthUseCase } from './auth_use_case'
import { CrossWindowSessionSync } from './cross_window_session_sync'
import { SpecialModeUseCase } from './demo_mode/special_mode_use_case'
import { SessionEndNotifier } from './session_end_notifier'
import { SessionRenewal } from './session_renewal'
import { SessionTokenUseCase } from './session_token_use_case'
import { TokenStorageUseCase } from './token_storage_use_case'

/** A server with one user. Only the last access token that it issued is valid. */
class FakeCloud {
  readonly requests: string[] = []
  token = 'first'
  region = 'US'
  password = 'secret'
  wrongPasswords = 0
  wrongTokenStatus = 401
  refreshStatus = 200
  loginStatus = 200
  refreshEmail: string | undefined = 'Jo@X.com'
  issuesRefreshTokens = true
  isOffline = false
  /** The page that a captive portal returns for every request. */
  portalPage: string | undefined
  forbidden: string | undefined
  /** The body of error responses, if it isn't in the usual format. Empty for a response without an error code. */
  refusalText: string | undefined

  /** Delays responses to requests whose path contains `part`. */
  slow: { readonly part: string; readonly until: Promise<void> } | undefined

  readonly fetch = vi.fn(async (address: URL | string, init: RequestInit = {}) => {
    if (this.isOffline) throw new TypeError('Failed to fetch')
    if (this.portalPage) return new Response(this.portalPage, { status: 200 })
    const { pathname, origin } = new URL(address)
    const authorization = new Headers(init.headers).get('Authorization')
    this.requests.push(`${init.method} ${pathname}`)
    const { newPassword, password } = (init.body ? JSON.parse(String(init.body)) : {}) as Record<string, string>
    // Revokes the session before the response arrives.
    if (newPassword)
      Object.assign(this, { password: newPassword, token: 'changed', wrongTokenStatus: 403, refreshStatus: 403 })
    if (this.slow && pathname.includes(this.slow.part)) await this.slow.until
    if (newPassword) return this.#respond(200, {})
    if (pathname.endsWith('/login')) return this.#signIn(password, origin)
    if (pathname.endsWith('/refresh-token')) return this.#tokens(this.refreshStatus, origin)
    if (authorization !== `Bearer ${this.token}`) return this.#respond(this.wrongTokenStatus, {})
    return this.#respond(this.forbidden && pathname.includes(this.forbidden) ? 403 : 200, { ok: true })
  })

  goOffline(): void {
    this.isOffline = true
  }

  count = (part: string) => this.requests.filter(each => each.includes(part)).length

  #signIn(password: string | undefined, origin: string) {
    if (password === this.password) return this.#tokens(this.loginStatus, origin)
    this.wrongPasswords++
    return new Response(JSON.stringify({ errors: [{ code: 'InvalidUsernameOrPassword' }] }), { status: 400 })
  }

  #tokens(status: number, origin: string) {
    if (status === 200) this.token = `token${this.requests.length}`
    return this.#respond(status, {
      accessToken: this.token,
      refreshToken: this.issuesRefreshTokens ? `refresh${this.requests.length}` : undefined,
      expiredUnixTime: Date.now() + 3_600_000,
      email: this.refreshEmail,
      userId: 123,
      backendServiceURL: origin,
      region: this.region,
    })
  }

  #respond(status: number, body: object) {
    if (status !== 200 && this.refusalText !== undefined) return new Response(this.refusalText, { status })
    return new Response(JSON.stringify(status === 200 ? body : { errors: [{ code: `Status${status}` }] }), { status })
  }
}

const getThing = (name: string) => defineApiCall('GET', `/api/v1/things/${name}`)
const savedFilters = definePreferenceKeptAfterSignOut('filters', z.array(z.string()), [])
/** Stands for everything that the app stores for a user until they sign out. */
const draft = defineUserPreference('draft', z.string(), '')
let fake: FakeCloud
let secureStore: InMemorySecureStore
let storage: InMemorySynchronousStorage
let cloud: CloudProvider
let auth: AuthUseCase
let session: SessionTokenUseCase
let userFolder: UserFolder
let clearCache: ClearCacheUseCase
let specialMode: SpecialModeUseCase
let push: InMemoryPushNotificationService
let analytics: InMemoryProductAnalytics
const otherWindows = { notifyUserChanged() {}, dispose() {} }
const onSignedOut = vi.fn()

function startApp(): void {
  push = new InMemoryPushNotificationService()
  analytics = new InMemoryProductAnalytics()
  const app = new DependencyScope('app')
    .bind(SecureStore, () => secureStore)
    .bind(SynchronousStorage, () => storage)
    .bind(DurableStore, () => new InMemoryDurableStore(storage) as unknown as DurableStore)
    .bind(PhoneNetworkStatus, () => ({ isUp: new BehaviorSubject(true), ping: async () => true }))
    .bind(AppLifeCycle, () => ({ state: new BehaviorSubject<AppLifeCycleState>('resumed') }))
    .bind(ChannelProvider, () => new ChannelProvider({ invoke: async () => undefined }, () => {}))
    .bind(CrossWindowSessionSync, () => otherWindows as unknown as CrossWindowSessionSync)
    .bind(CrashReporter, () => new InMemoryCrashReporter())
    .bind(ProductAnalytics, () => analytics)
    .bind(PushNotificationService, () => push)
    .bind(CurrentUserProvider, () => ({
      getId: async () => undefined,
      forFlags: async () => undefined,
      forAnalytics: async () => undefined,
    }))
    .bind(Router, () => ({ currentRoutePath: '/' }) as Router)
  app.get(SessionEndNotifier).ended.subscribe(onSignedOut)
  app.get(SessionRenewal)
  cloud = app.get(CloudProvider)
  userFolder = app.get(UserFolder)
  clearCache = app.get(ClearCacheUseCase)
  specialMode = app.get(SpecialModeUseCase)
  auth = app.get(AuthUseCase)
  session = app.get(SessionTokenUseCase)
}

/** Starts the app again, as if the phone had ended it. */
async function restart(): Promise<void> {
  startApp()
  await userFolder.restore()
}

/** Returns the keys of all secure texts, without the random names of folders. */
const stored = () => [...secureStore.texts.keys()].map(key => key.split('.').at(-1)).sort()
const changeText = (name: string, text: string | undefined) => {
  for (const key of secureStore.texts.keys()) if (key.endsWith(`.${name}`)) void secureStore.write(key, text)
}
const readText = (name: string) => [...secureStore.texts].find(([key]) => key.endsWith(`.${name}`))?.[1]
const expireIn = (ms: number) => changeText('access_token_expiration', String(Date.now() + ms))
const preferencesOfUser = () => userFolder.current.value?.preferences
const readDraft = () => preferencesOfUser()?.of(draft).value

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  fake = new FakeCloud()
  secureStore = new InMemorySecureStore()
  storage = new InMemorySynchronousStorage()
  vi.stubGlobal('fetch', fake.fetch)
  vi.stubGlobal('getComputedStyle', () => ({ fontSize: '16px' }))
  vi.stubGlobal('document', { querySelector: () => null })
  vi.stubGlobal('navigator', { language: 'de-DE' })
  onSignedOut.mockClear()
  startApp()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  AppConfig.userRegion = 'us'
  AppConfig.hostUrl = undefined
})

describe('requests of a signed-in user', () => {
  beforeEach(() => auth.login('jo@x.com', 'secret', true))

  it('renews the token once for ten refused requests, and repeats all of them', async () => {
    fake.token = 'changed'
    const things = Array.from({ length: 10 }, (_, index) => cloud.send(getThing(`thing${index}`)))
    await Promise.all(things)
    expect(fake.count('refresh-token')).toBe(1)
    expect(fake.count('/things/')).toBe(20)
  })

  it('repeats a request that was sent without a token, without a renewal', async () => {
    const { accessToken } = cloud.main
    cloud.main.accessToken = undefined
    const thing = cloud.send(getThing('a'))
    cloud.main.accessToken = accessToken
    await thing
    expect(fake.count('refresh-token')).toBe(0)
  })

  it.each([
    [403, 200],
    [400, 401],
  ])(
    'ends the session but keeps the email address if the renewal is refused with %i, then %i',
    async (refreshStatus, loginStatus) => {
      fake.token = 'changed'
      Object.assign(fake, { refreshStatus, loginStatus })
      // Nobody reports a canceled request. Its error message would cover the one about the sign-out.
      await expect(cloud.send(getThing('a'))).rejects.toMatchObject({ kind: 'cancelled' })
      expect(onSignedOut).toHaveBeenCalledExactlyOnceWith('refused')
      await clearCache.clearAll()
      expect(stored()).toEqual(['email', 'end_reason'])
    },
  )

  it('ends the session after a password change elsewhere, also if the support chat has tried to renew it first', async () => {
    // The server refuses the tokens without an error code.
    Object.assign(fake, { password: 'better', token: 'changed', refreshStatus: 401, refusalText: '' })
    await expect(session.renew()).rejects.toMatchObject({ code: 'InvalidUsernameOrPassword' })
    await expect(cloud.send(getThing('a'))).rejects.toMatchObject({ kind: 'cancelled' })
    expect([fake.wrongPasswords, onSignedOut.mock.calls]).toEqual([1, [['refused']]])
  })

  it('keeps the session in an outage during the renewal, and rejects all waiting requests after one attempt', async () => {
    fake.token = 'changed'
    fake.refreshStatus = 500
    fake.loginStatus = 500
    const things = await Promise.allSettled(['a', 'b', 'c'].map(name => cloud.send(getThing(name))))
    expect(things.map(({ status }) => status)).toEqual(Array(3).fill('rejected'))
    expect(fake.count('refresh-token')).toBe(1)
    expect(onSignedOut).not.toHaveBeenCalled()
    expect(stored()).toContain('password')
  })

  it('keeps the session if the renewal is refused with plain text, which may come from a gateway', async () => {
    fake.token = 'changed'
    Object.assign(fake, { refreshStatus: 403, loginStatus: 403, refusalText: 'AccessDenied' })
    await expect(cloud.send(getThing('a'))).rejects.toMatchObject({ status: 403 })
    expect(onSignedOut).not.toHaveBeenCalled()
  })

  it('reports a connection lost during the renewal as such, not as a refused request', async () => {
    fake.token = 'changed'
    fake.slow = { part: '/things/', until: Promise.resolve().then(() => fake.goOffline()) }
    await expect(cloud.send(getThing('a'))).rejects.toMatchObject({ kind: 'unreachable' })
    expect(onSignedOut).not.toHaveBeenCalled()
  })

  it.each(['/things/', '/refresh-token'])(
    'ignores a response to %s after the sign-out, also when the next user has signed in',
    async part => {
      let respond = () => {}
      fake.slow = { part, until: new Promise(resolve => (respond = resolve)) }
      fake.token = 'changed'
      const thing = cloud.send(getThing('a'))
      await vi.waitFor(() => expect(fake.count(part)).toBe(1))
      const signedOut = auth.signOut()
      respond()
      await expect(thing).rejects.toThrow()
      await signedOut
      await clearCache.clearAll()
      expect([stored(), cloud.main.accessToken]).toEqual([['email'], undefined])

      onSignedOut.mockClear()
      await auth.login('ann@x.com', 'secret', true)
      await cloud.send(getThing('b'))
      expect(onSignedOut).not.toHaveBeenCalled()
    },
  )
})

it('rejects a forbidden request without ending the session or renewing a new token', async () => {
  await auth.login('jo@x.com', 'secret', true)
  fake.forbidden = '/things/secret'
  for (let times = 0; times < 3; times++) {
    await expect(cloud.send(getThing('secret'))).rejects.toMatchObject({ status: 403 })
  }
  expect([fake.count('refresh-token'), onSignedOut.mock.calls.length]).toEqual([1, 0])
})

it('doesn’t renew the token if the user lacks the right to a device', async () => {
  await auth.login('jo@x.com', 'secret', true)
  Object.assign(fake, { forbidden: '/things/feeder', refusalText: 'UserDoesNotHavePermissionToDevice' })
  await expect(cloud.send(getThing('feeder'))).rejects.toMatchObject({ deviceRefusal: 'notAllowed' })
  expect(fake.count('refresh-token')).toBe(0)
})

describe('signing in', () => {
  it('as a guest stores neither password nor refresh token, and the session ends at the first refusal', async () => {
    await auth.login('jo@x.com', 'secret', false)
    expect(stored()).toEqual(['access_token_expiration', 'email', 'host_url', 'user_id', 'user_region'])
    preferencesOfUser()?.set(draft, 'unsent')
    const requestsAtReset: AbortSignal[] = []
    vi.spyOn(push, 'reset').mockImplementation(() => void requestsAtReset.push(cloud.userSignal))
    fake.token = 'changed'
    await expect(cloud.send(getThing('a'))).rejects.toThrow()
    await vi.waitFor(() => expect(onSignedOut).toHaveBeenCalledWith('refused'))
    // The request that removes the phone from the push service isn't aborted.
    expect(requestsAtReset.map(({ aborted }) => aborted)).toEqual([false])
    // If the same user signs in again, their data stays.
    await auth.login('jo@x.com', 'secret', false)
    expect(readDraft()).toBe('unsent')
  })

  it.each([
    ['one thing', '/things/secret', []],
    ['everything', '/api/', [['refused']]],
  ])('as a guest ends the session only if the server forbids everything: %s', async (_, part, ends) => {
    await auth.login('jo@x.com', 'secret', false)
    fake.forbidden = part
    await expect(cloud.send(getThing('secret'))).rejects.toThrow()
    await vi.waitFor(() => expect(onSignedOut.mock.calls).toEqual(ends))
    await clearCache.clearAll()
    expect(stored().includes('email')).toBe(ends.length === 0)
  })

  it('as a guest leaves no data after the app is closed, also if the user was remembered before', async () => {
    for (const wasRemembered of [false, true]) {
      if (wasRemembered) await auth.login('jo@x.com', 'secret', true)
      await auth.login('jo@x.com', 'secret', false)
      preferencesOfUser()?.set(draft, 'unsent')
      await vi.waitFor(() => expect(stored()).toContain('profile_json'))
      await restart()
      await clearCache.clearAll()
      expect([stored(), storage.listKeys().filter(key => key.startsWith('user.'))]).toEqual([[], []])
    }
  })

  it('as a guest leaves no saved filters, unlike a remembered user', async () => {
    for (const isRemembered of [true, false]) {
      await auth.login('jo@x.com', 'secret', isRemembered)
      preferencesOfUser()?.set(savedFilters, ['Big bucks'])
      await auth.signOut()
      await auth.login('jo@x.com', 'secret', true)
      expect(preferencesOfUser()?.of(savedFilters).value).toEqual(isRemembered ? ['Big bucks'] : [])
      await auth.signOut()
    }
  })

  it('for the first time in the EU sets currency and units, and doesn’t send the user to the US analytics', async () => {
    fake.region = 'EU'
    await auth.login('jo@x.com', 'secret', true)
    await vi.waitFor(() => expect(push.namedUser).toBe('eu_123'))
    expect([AppConfig.currency, readText('user_region')]).toEqual(['EUR', 'eu'])
    expect(storage.get('gallery_measurementUnit')).toBe('"metric"')
    expect(analytics.calls).toEqual([])
    await auth.signOut()
    expect([AppConfig.userRegion, AppConfig.currency, AppConfig.numberLocale]).toEqual(['us', 'USD', 'en-US'])
  })

  it('with an unknown region fails and stores nothing', async () => {
    fake.region = 'MOON'
    await expect(auth.login('jo@x.com', 'secret', true)).rejects.toMatchObject({ reason: 'error' })
    expect(stored()).toEqual([])
  })

  it('as the same user continues where they were; the email address is compared case-insensitively', async () => {
    await auth.login('jo@x.com', 'secret', true)
    preferencesOfUser()?.set(draft, 'unsent')
    await auth.login('JO@x.com', 'secret', true)
    expect(readDraft()).toBe('unsent')
    await auth.login('ann@x.com', 'secret', true)
    await clearCache.clearAll()
    expect([readDraft(), stored().filter(name => name === 'email')]).toEqual(['', ['email']])
  })

  it('as somebody else first ends notifications and analytics of the previous user, but closes no page', async () => {
    const identified = () => analytics.calls.flatMap(({ call }) => (/identify|reset/.test(call) ? [call] : [])).join()
    const foldersAtReset: unknown[] = []
    vi.spyOn(push, 'reset').mockImplementation(() => void foldersAtReset.push(userFolder.current.value))
    await auth.login('jo@x.com', 'secret', true)
    await auth.login('jo@x.com', 'secret', true)
    await vi.waitFor(() => expect(identified()).toContain('identify'))
    const folder = userFolder.current.value
    await auth.login('ann@x.com', 'secret', true)
    await vi.waitFor(() => expect(identified()).toMatch(/identify,reset,identify$/))
    // The folder contains the name of the channel that has to be removed.
    expect([foldersAtReset, onSignedOut.mock.calls]).toEqual([[folder], []])
  })
})

describe('changing the password', () => {
  it.each([
    ['user', true, 'refresh-token'],
    ['guest', false, 'user-management/user'],
  ])('keeps a %s signed in, although open pages are refused', async (_, isRemembered, lastRefused) => {
    await auth.login('jo@x.com', 'secret', isRemembered)
    let respond = () => {}
    fake.slow = { part: 'password/change', until: new Promise(resolve => (respond = resolve)) }
    const change = auth.changePassword('secret', 'better')
    await vi.waitFor(() => expect(fake.password).toBe('better'))
    await expect(cloud.send(getThing('a'))).rejects.toMatchObject({ status: 403 })
    // The session of this page is checked before the new sign-in, but refused afterwards.
    let refuse = () => {}
    fake.slow = { part: lastRefused, until: new Promise(resolve => (refuse = resolve)) }
    const thing = cloud.send(getThing('b')).catch(() => {})
    await waitForPendingPromises()
    respond()
    await vi.waitFor(() => expect(fake.count('/login')).toBe(2))
    await waitForPendingPromises()
    refuse()
    await Promise.all([change, thing])
    await cloud.send(getThing('c'))
    expect(onSignedOut).not.toHaveBeenCalled()
  })

  it('tries the old password only once while the response is missing, so that the account isn’t locked', async () => {
    await auth.login('jo@x.com', 'secret', true)
    let respond = () => {}
    fake.slow = { part: 'password/change', until: new Promise(resolve => (respond = resolve)) }
    const change = auth.changePassword('secret', 'better')
    await vi.waitFor(() => expect(fake.password).toBe('better'))
    Object.assign(fake, { wrongTokenStatus: 401, refreshStatus: 401 })
    for (const name of ['a', 'b', 'c']) {
      await expect(cloud.send(getThing(name))).rejects.toMatchObject({ status: 401 })
    }
    expect(fake.wrongPasswords).toBe(1)

    // The new password is tried, even if there are no new tokens yet.
    fake.loginStatus = 503
    respond()
    await change
    fake.loginStatus = 200
    await cloud.send(getThing('d'))
    expect(onSignedOut).not.toHaveBeenCalled()
  })

  it.each([401, 403])('repeats a guest’s request if its old token was refused with %i meanwhile', async status => {
    await auth.login('jo@x.com', 'secret', false)
    let respond = () => {}
    fake.slow = { part: 'password/change', until: new Promise(resolve => (respond = resolve)) }
    const change = auth.changePassword('secret', 'better')
    await vi.waitFor(() => expect(fake.password).toBe('better'))
    fake.wrongTokenStatus = status
    // The phone takes longer to look for a refresh token than the server to change the password.
    let endReading = () => {}
    const noToken = new Promise<undefined>(resolve => (endReading = () => resolve(undefined)))
    const read = vi.spyOn(secureStore, 'read')
    read.mockImplementation(async key => (key.endsWith('refresh_token') ? noToken : secureStore.texts.get(key)))
    const thing = cloud.send(getThing('a'))
    await vi.waitFor(() => expect(read).toHaveBeenCalledWith(expect.stringMatching(/refresh_token$/)))
    respond()
    await change
    endReading()
    await thing
    expect(onSignedOut).not.toHaveBeenCalled()
  })

  it('signs in later if the server fails at first, but not if the new session is revoked', async () => {
    await auth.login('jo@x.com', 'secret', true)
    fake.loginStatus = 503
    await auth.changePassword('secret', 'better')
    await expect(cloud.send(getThing('a'))).rejects.toMatchObject({ status: 503 })
    await restart()
    await auth.restoreSession()
    fake.loginStatus = 200
    await cloud.send(getThing('a'))
    expect(onSignedOut).not.toHaveBeenCalled()

    Object.assign(fake, { token: 'revoked', wrongTokenStatus: 401 })
    await expect(cloud.send(getThing('a'))).rejects.toMatchObject({ kind: 'cancelled' })
    expect(onSignedOut).toHaveBeenCalledExactlyOnceWith('refused')
  })
})

it('opens the previous user’s data again after the demo', async () => {
  await auth.login('jo@x.com', 'secret', false)
  preferencesOfUser()?.set(draft, 'unsent')
  await auth.forceSignOut('ranOut', new Error('expired'))
  await specialMode.enterDemoMode()
  expect(readDraft()).toBe('')
  preferencesOfUser()?.set(draft, 'of the demo')
  await specialMode.exitDemoMode()
  await clearCache.clearAll()
  expect([readDraft(), [...storage.texts.values()].includes('"of the demo"')]).toEqual(['unsent', false])
})

it('doesn’t start the demo if the user signs in while it loads', async () => {
  const abortController = new AbortController()
  const demo = expect(specialMode.enterDemoMode(abortController.signal)).rejects.toThrow()
  abortController.abort()
  await auth.login('jo@x.com', 'secret', true)
  await demo
  expect([specialMode.mode.value, cloud.isDemoMode, cloud.main.accessToken]).toEqual(['none', false, fake.token])
})

it('keeps the session of the next user if the deletion of an account ends late', async () => {
  await auth.login('jo@x.com', 'secret', true)
  let respond = () => {}
  fake.slow = { part: 'passwordconfirmation', until: new Promise(resolve => (respond = resolve)) }
  const { token } = fake
  const deletion = auth.deleteAccount('secret')
  await vi.waitFor(() => expect(fake.count('passwordconfirmation')).toBe(1))
  await auth.signOut()
  await auth.login('ann@x.com', 'secret', true)
  onSignedOut.mockClear()
  fake.token = token
  respond()
  await deletion
  expect([onSignedOut.mock.calls, await userFolder.readEmail()]).toEqual([[], 'ann@x.com'])
})

describe('a restart of the app', () => {
  beforeEach(async () => {
    await auth.login('jo@x.com', 'secret', true)
    preferencesOfUser()?.set(draft, 'unsent')
    // Ends the requests of the first start. They would be refused after a renewal, and cause another one.
    cloud.endUserSession()
    await restart()
    fake.requests.length = 0
  })

  it.each([
    [600_000, 1],
    [600_001, 0],
  ])('with %i ms left renews the token %i times', async (leftMs, renewals) => {
    expireIn(leftMs)
    await auth.restoreSession()
    expect(fake.count('refresh-token')).toBe(renewals)
    await cloud.send(getThing('a'))
  })

  it('keeps email address, refresh token, host and cached data if the renewal’s response lacks them', async () => {
    expireIn(0)
    const refreshToken = readText('refresh_token')
    Object.assign(fake, { refreshEmail: undefined, issuesRefreshTokens: false })
    await auth.restoreSession()
    expect([fake.count('refresh-token'), readText('refresh_token')]).toEqual([1, refreshToken])
    expect([readText('email'), readDraft()]).toEqual(['jo@x.com', 'unsent'])
    expect(stored()).toContain('host_url')
  })

  it('continues with the stored session without a connection', async () => {
    expireIn(0)
    fake.isOffline = true
    await auth.restoreSession()
    expect(stored()).toContain('password')
  })

  it.each([
    [403, 200],
    [400, 401],
  ])('ends the session if the renewal is refused with %i, then %i', async (refreshStatus, loginStatus) => {
    expireIn(0)
    Object.assign(fake, { refreshStatus, loginStatus })
    await expect(auth.restoreSession()).rejects.toMatchObject({ reason: 'error' })
    expect(onSignedOut).toHaveBeenCalledExactlyOnceWith('refused')
    await restart()
    await clearCache.clearAll()
    expect(stored()).toEqual(['email', 'end_reason'])
    // The log was deleted with the user's data, but the next problem report has to contain the reason.
    Object.assign(fake, { refreshStatus: 200, loginStatus: 200 })
    await auth.login('jo@x.com', 'secret', true)
    const [log] = await AppLogger.logsStorage.getLogFiles()
    expect(await log?.text()).toContain('The server has ended the session (revoked): POST')
  })

  it.each(['an outage', 'a captive portal'])('continues with the stored session despite %s', async what => {
    expireIn(0)
    if (what === 'an outage') Object.assign(fake, { refreshStatus: 503, loginStatus: 503 })
    else fake.portalPage = '<!DOCTYPE html><title>Welcome to our lodge</title>'
    await auth.restoreSession()
    expect(stored()).toContain('password')
    expect(onSignedOut).not.toHaveBeenCalled()
  })

  it('deletes everything but the email address after a sign-out that the phone has interrupted', async () => {
    vi.spyOn(clearCache, 'clearAll').mockResolvedValue()
    await auth.signOut()
    await restart()
    expect(userFolder.current.value).toBeUndefined()
    await clearCache.clearAll()
    expect([stored(), storage.listKeys().filter(key => key.startsWith('user.'))]).toEqual([['email'], []])
  })

  it('leaves neither email address nor pending payments of a deleted account', async () => {
    const durableStore = new InMemoryDurableStore(storage)
    const payments = { key: 'purchases', kind: z.any(), byDefault: [] }
    await durableStore.set(payments, [{ owner: '123' }, { owner: '8', payment: {} }])
    await auth.restoreSession()
    await auth.deleteAccount('secret')
    await clearCache.clearAll()
    expect([stored(), await durableStore.read(payments)]).toEqual([[], [{ owner: '8', payment: {} }]])
  })

  it('leaves nothing of a deleted account although another window starts before the response', async () => {
    await auth.restoreSession()
    let respond = () => {}
    fake.slow = { part: 'passwordconfirmation', until: new Promise(resolve => (respond = resolve)) }
    const deletion = auth.deleteAccount('secret')
    await vi.waitFor(() => expect(fake.count('passwordconfirmation')).toBe(1))
    // This leaves the first window open.
    await restart()
    await auth.restoreSession()
    respond()
    await deletion
    await restart()
    await clearCache.clearAll()
    expect(stored()).toEqual([])
  })

  it.each([
    ['is deleted', 401, '', true],
    ['still exists', 200, '', false],
    ['may still exist, if a gateway refuses the tokens', 401, 'Unauthorized', false],
  ])(
    'finds out after an interrupted account deletion that the account %s',
    async (_, refreshStatus, refusalText, isGone) => {
      const before = stored()
      fake.slow = { part: 'passwordconfirmation', until: new Promise(() => {}) }
      void auth.deleteAccount('secret')
      await vi.waitFor(() => expect(fake.count('passwordconfirmation')).toBe(1))
      await restart()
      Object.assign(fake, { token: 'changed', refreshStatus, refusalText })
      await auth.restoreSession().catch(() => {})
      await clearCache.clearAll()
      expect(stored()).toEqual(isGone ? [] : expect.arrayContaining(before))
      expect(onSignedOut.mock.calls).toEqual(isGone ? [['deleted']] : [])
    },
  )

  it('keeps a locked session when the app was closed in the demo', async () => {
    await new TokenStorageUseCase(userFolder).encryptWith(await deriveEncryptionKey(new TextEncoder().encode('secret')))
    await restart()
    await specialMode.enterDemoMode()
    await restart()
    await clearCache.clearAll()
    expect([await new TokenStorageUseCase(userFolder).isLocked(), readDraft()]).toEqual([true, 'unsent'])
  })

  it('sends no request if the server of the session is unknown', async () => {
    expireIn(0)
    changeText('host_url', undefined)
    await expect(auth.restoreSession()).rejects.toMatchObject({ reason: 'error' })
    expect([fake.count('refresh-token'), stored().includes('password')]).toEqual([0, true])
  })
})
