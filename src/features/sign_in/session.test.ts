import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import { ConnectivityUseCase } from '../../cloud/connectivity_use_case'
import { operation } from '../../cloud/operation'
import { ProfileUseCase } from '../../cloud/profile_use_case'
import { SpecialModeUseCase } from '../../cloud/special_mode_use_case'
import { UserSettingsUseCase } from '../../cloud/user_settings_use_case'
import { AnalyticsUseCase } from '../../diagnostics/analytics_use_case'
import { RecordingCrashReporter } from '../../diagnostics/crash_reporter'
import { SentryErrorTrackingService } from '../../diagnostics/error_tracking'
import { EventThrottleService } from '../../diagnostics/event_throttle'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { RecordingProductAnalytics } from '../../diagnostics/product_analytics'
import { RecordingPushChannel } from '../../diagnostics/push_channel'
import { AppConfig } from '../../kernel/app_config'
import { MediaTokenUseCase } from '../../media/media_token_use_case'
import { ChannelProvider } from '../../platform/channel_provider'
import { MemoryStore } from '../../platform/memory_store'
import { ClearCacheUseCase } from '../../storage/clear_cache_use_case'
import { KeyValueStore } from '../../storage/key_value_store'
import { ViewStorageUseCase } from '../../storage/view_storage_use_case'
import { AuthUseCase } from './auth_use_case'
import { ConfigurationUseCase } from './configuration_use_case'
import { SessionUseCase } from './session_use_case'
import { SignInErrorHandler } from './sign_in_error_handler'
import { TokenStorageUseCase } from './token_storage_use_case'

/** A cloud that knows one user, whose access token is the last one it gave out. */
class FakeCloud {
  readonly asked: string[] = []
  token = 'first'
  region = 'US'
  refreshStatus = 200
  loginStatus = 200
  refreshEmail: string | undefined = 'Jo@X.com'
  isOffline = false

  /** Requests that begin so are answered when this ends. */
  slow: { readonly part: string; readonly answer: Promise<void> } | undefined

  readonly fetch = vi.fn(async (address: URL | string, init: RequestInit = {}) => {
    if (this.isOffline) throw new TypeError('Failed to fetch')
    const { pathname, origin } = new URL(address)
    const authorization = new Headers(init.headers).get('Authorization')
    this.asked.push(`${init.method} ${pathname}`)
    if (this.slow && pathname.includes(this.slow.part)) await this.slow.answer
    if (pathname.endsWith('/login')) return this.#tokens(this.loginStatus, origin)
    if (pathname.endsWith('/refresh-token')) return this.#tokens(this.refreshStatus, origin)
    if (authorization !== `Bearer ${this.token}`) return this.#answer(401, {})
    return this.#answer(200, { ok: true })
  })

  count = (part: string) => this.asked.filter(each => each.includes(part)).length

  #tokens(status: number, origin: string) {
    if (status === 200) this.token = `token${this.asked.length}`
    return this.#answer(status, {
      accessToken: this.token,
      refreshToken: `refresh${this.asked.length}`,
      expiredUnixTime: Date.now() + 3_600_000,
      email: this.refreshEmail,
      userId: 123,
      backendServiceURL: origin,
      region: this.region,
    })
  }

  #answer(status: number, body: object) {
    return new Response(JSON.stringify(status === 200 ? body : { errors: [{ code: `Status${status}` }] }), { status })
  }
}

const getThing = (name: string) => operation('GET', `/api/v1/things/${name}`)
let fake: FakeCloud
let store: MemoryStore
let cloud: CloudProvider
let auth: AuthUseCase
let specialMode: SpecialModeUseCase
let push: RecordingPushChannel
let analytics: RecordingProductAnalytics
const onSignedOut = vi.fn()
const clearUserData = vi.fn()

function startApp(): void {
  const gatekeeper = new Gatekeeper()
  const errorTracking = new SentryErrorTrackingService(
    new RecordingCrashReporter(),
    new EventThrottleService(),
    gatekeeper,
    () => '/',
  )
  cloud = new CloudProvider([])
  push = new RecordingPushChannel()
  analytics = new RecordingProductAnalytics()
  const connectivity = new ConnectivityUseCase({ isUp: new BehaviorSubject(true), ping: async () => true })
  const clearCache = new ClearCacheUseCase()
  clearCache.register('test', clearUserData)
  specialMode = new SpecialModeUseCase(cloud, connectivity, clearCache, () => {})
  const viewStorage = new ViewStorageUseCase(store)
  const channel = new ChannelProvider({ invoke: async () => undefined }, () => {})
  const tokens = new TokenStorageUseCase(store)
  const session = new SessionUseCase(cloud, tokens)
  auth = new AuthUseCase({
    cloud,
    session,
    tokens,
    configuration: new ConfigurationUseCase(viewStorage, channel, errorTracking),
    viewStorage,
    clearCache,
    specialMode,
    profile: new ProfileUseCase(cloud, store),
    userSettings: new UserSettingsUseCase(cloud, new KeyValueStore()),
    mediaToken: new MediaTokenUseCase(cloud, store),
    analytics: new AnalyticsUseCase(analytics, push, gatekeeper, async () => undefined),
    errorTracking,
    pushChannel: push,
    channel,
    onSignedOut,
    onUserChanged: () => {},
  })
  cloud.main.hooks.push(new SignInErrorHandler(cloud, session, tokens, () => auth, connectivity))
}

const stored = () => [...store.texts.keys()].sort()
const expireIn = (ms: number) => store.texts.set('access_token_expiration', String(Date.now() + ms))

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  fake = new FakeCloud()
  store = new MemoryStore()
  vi.stubGlobal('fetch', fake.fetch)
  vi.stubGlobal('getComputedStyle', () => ({ fontSize: '16px' }))
  vi.stubGlobal('document', {})
  vi.stubGlobal('navigator', { language: 'de-DE' })
  onSignedOut.mockClear()
  clearUserData.mockClear()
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

  it('ten refused at once lead to one renewal, and all ten are answered', async () => {
    fake.token = 'changed'
    const things = Array.from({ length: 10 }, (_, index) => cloud.send(getThing(`thing${index}`)))
    await Promise.all(things)
    expect(fake.count('refresh-token')).toBe(1)
    expect(fake.count('/things/')).toBe(20)
  })

  it('one that went out without a token is repeated with it, without a renewal', async () => {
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
  ])('a renewal refused with %i, then %i, ends the session; the e-mail is kept', async (refreshStatus, loginStatus) => {
    fake.token = 'changed'
    Object.assign(fake, { refreshStatus, loginStatus })
    await expect(cloud.send(getThing('a'))).rejects.toMatchObject({ status: 401 })
    expect(onSignedOut).toHaveBeenCalledExactlyOnceWith('refused')
    expect(stored()).toEqual(['email', 'host_url', 'user_region'])
  })

  it('an outage during the renewal fails all that wait for it, is met once, and keeps the session', async () => {
    fake.token = 'changed'
    fake.refreshStatus = 500
    fake.loginStatus = 500
    const things = await Promise.allSettled(['a', 'b', 'c'].map(name => cloud.send(getThing(name))))
    expect(things.map(({ status }) => status)).toEqual(Array(3).fill('rejected'))
    expect(fake.count('refresh-token')).toBe(1)
    expect(onSignedOut).not.toHaveBeenCalled()
    expect(stored()).toContain('password')
  })

  it.each(['/things/', '/refresh-token'])(
    'the answer to %s that comes after the sign-out brings nothing back, and leaves the next user alone',
    async part => {
      let answer = () => {}
      fake.slow = { part, answer: new Promise(resolve => (answer = resolve)) }
      fake.token = 'changed'
      const thing = cloud.send(getThing('a'))
      await vi.waitFor(() => expect(fake.count(part)).toBe(1))
      const signedOut = auth.signOut()
      answer()
      await expect(thing).rejects.toThrow()
      await signedOut
      expect([stored(), cloud.main.accessToken]).toEqual([['email'], undefined])

      onSignedOut.mockClear()
      await auth.login('ann@x.com', 'secret', true)
      await cloud.send(getThing('b'))
      expect(onSignedOut).not.toHaveBeenCalled()
    },
  )
})

describe('signing in', () => {
  it('without being remembered stores neither password nor refresh token, and ends at the first refusal', async () => {
    await auth.login('jo@x.com', 'secret', false)
    expect(stored()).toEqual(['access_token_expiration', 'email', 'host_url', 'user_id', 'user_region', 'user_token'])
    fake.token = 'changed'
    await expect(cloud.send(getThing('a'))).rejects.toThrow()
    expect(onSignedOut).toHaveBeenCalledWith('refused')
  })

  it('for the first time in the EU sets currency and units, and keeps the user out of the US analytics', async () => {
    fake.region = 'EU'
    await auth.login('jo@x.com', 'secret', true)
    await vi.waitFor(() => expect(push.namedUser).toBe('eu_123'))
    expect([AppConfig.currency, store.texts.get('user_region'), store.texts.get('gallery_measurementUnit')]).toEqual([
      'EUR',
      'eu',
      'metric',
    ])
    expect(analytics.calls).toEqual([])
  })

  it('with a region that the app doesn’t know leaves no trace of a session', async () => {
    fake.region = 'MOON'
    await expect(auth.login('jo@x.com', 'secret', true)).rejects.toMatchObject({ reason: 'error' })
    expect(stored()).toEqual([])
  })

  it('as someone else clears what the app knew of the last user; letter case is no difference', async () => {
    await auth.login('jo@x.com', 'secret', true)
    clearUserData.mockClear()
    await auth.login('JO@x.com', 'secret', true)
    expect(clearUserData).not.toHaveBeenCalled()
    await auth.login('ann@x.com', 'secret', true)
    expect(clearUserData).toHaveBeenCalledOnce()
  })
})

it('the demo shows nothing of a user whom the cloud has signed out', async () => {
  await auth.login('jo@x.com', 'secret', true)
  await auth.forceSignOut()
  clearUserData.mockClear()
  await specialMode.enterDemoMode()
  expect(clearUserData).toHaveBeenCalledOnce()
})

describe('starting again', () => {
  beforeEach(async () => {
    await auth.login('jo@x.com', 'secret', true)
    startApp()
    fake.asked.length = 0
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

  it('keeps host and caches when the renewal names the e-mail in other letters, and the e-mail when it names none', async () => {
    expireIn(0)
    clearUserData.mockClear()
    fake.refreshEmail = undefined
    await auth.restoreSession()
    expect(store.texts.get('email')).toBe('jo@x.com')
    expect(store.texts.has('host_url')).toBe(true)
    expect(clearUserData).not.toHaveBeenCalled()
  })

  it('without a connection goes on with the stored session', async () => {
    expireIn(0)
    fake.isOffline = true
    await auth.restoreSession()
    expect(stored()).toContain('password')
  })

  it.each([
    [503, 503, true],
    [403, 200, false],
    [400, 401, false],
  ])('refused with %i, then %i, keeps the credentials: %s', async (refreshStatus, loginStatus, areKept) => {
    expireIn(0)
    Object.assign(fake, { refreshStatus, loginStatus })
    await expect(auth.restoreSession()).rejects.toMatchObject({ reason: 'error' })
    expect(stored().includes('password')).toBe(areKept)
    expect(stored()).toContain('email')
    expect(onSignedOut).not.toHaveBeenCalled()
  })

  it('asks no cloud when it is unknown which one the session belongs to', async () => {
    expireIn(0)
    store.texts.delete('host_url')
    await expect(auth.restoreSession()).rejects.toMatchObject({ reason: 'error' })
    expect([fake.count('refresh-token'), stored().includes('password')]).toEqual([0, true])
  })

  it('refused only after the home has opened, closes it', async () => {
    expireIn(0)
    fake.refreshStatus = 403
    await expect(auth.restoreSession(() => true)).rejects.toMatchObject({ reason: 'error' })
    expect(onSignedOut).toHaveBeenCalledExactlyOnceWith('refused')
    expect(stored()).not.toContain('password')
  })
})
