/*
 * Checks which events reach the analytics and push services, and with which user properties,
 * depending on region, sign-in and the age of the cached user. Both services are in-memory ones
 * that record their calls, and they are new for each test. Tracking returns before anything is
 * sent, so the tests let pending promises settle before they look at the calls.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppConfig } from '../kernel/app_config'
import { InMemoryPushNotificationService } from '../platform/push_service'
import { waitForPendingPromises } from '../testing/wait_for_pending_promises'
import { AnalyticsUseCase } from './analytics_use_case'
import { BasicAnalyticsUseCase } from './basic_analytics_use_case'
import type { AnalyticsUser } from './current_user'
import { Gatekeeper } from './feature_flags/gatekeeper'
import { InMemoryProductAnalytics } from './product_analytics'

/**
 * With 2 + 0 cameras the properties can count as fresh. For a user without cameras they never do,
 * and the reads counted below would differ.
 */
const user: AnalyticsUser = { firstName: 'Jo', email: 'jo@x.com', ownedCameras: 2, sharedCameras: 0 }
const readUser = vi.fn<() => Promise<AnalyticsUser | undefined>>()
let service: InMemoryProductAnalytics
let push: InMemoryPushNotificationService
let analytics: AnalyticsUseCase

beforeEach(() => {
  // Only the clock that measures the age of the user's properties is faked; timers stay real.
  vi.useFakeTimers({ toFake: ['performance'] })
  AppConfig.hostUrl = 'https://cloud.test'
  readUser.mockReset().mockResolvedValue(user)
  service = new InMemoryProductAnalytics()
  push = new InMemoryPushNotificationService()
  analytics = new AnalyticsUseCase({
    service,
    pushService: push,
    gatekeeper: new Gatekeeper(),
    readUser,
    readUserId: async () => '123',
  } as never)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  // AppConfig is shared between the tests, so a region or host set in one would carry over to the
  // next.
  Object.assign(AppConfig, { userRegion: 'us', hostUrl: undefined })
})

const sent = () => service.calls.filter(({ call }) => call === 'track')

it('adds the user’s properties to each event, and reloads them after five minutes or when they have changed', async () => {
  // The user's own address replaces 'x', since their properties are spread after those of the
  // event.
  analytics.track('First', { 'Email Address': 'x', Status: 'Allow' })
  await waitForPendingPromises()
  expect(sent()[0]?.properties).toMatchObject({ 'Email Address': 'jo@x.com', Status: 'Allow', 'First Name': 'Jo' })
  vi.advanceTimersByTime(299_000)
  analytics.track('Second')
  await waitForPendingPromises()
  expect(readUser).toHaveBeenCalledOnce()
  // 299,000 + 1,000 ms is exactly the limit of 300,000, and an age must be below it to count as
  // fresh.
  vi.advanceTimersByTime(1000)
  analytics.track('Third')
  await waitForPendingPromises()
  expect(readUser).toHaveBeenCalledTimes(2)
  analytics.renewUser()
  analytics.track('Fourth')
  await waitForPendingPromises()
  expect(readUser).toHaveBeenCalledTimes(3)
})

it('sends no analytics for EU users, only push events with their ID', async () => {
  AppConfig.userRegion = 'eu'
  analytics.track('First')
  analytics.identify('123')
  void analytics.trackForPush('event_camera_suspend')
  void analytics.trackForPush('live_view_added')
  await waitForPendingPromises()
  // The region is checked before the user is read, so readUser stays uncalled too.
  expect([service.calls, readUser.mock.calls]).toEqual([[], []])
  expect(push.namedUser).toBe('eu_123')
  const properties = { named_user_id: 'eu_123' }
  expect(push.events).toMatchObject([
    { name: 'varnel_event_camera_suspend', properties },
    { name: 'live_view_added', properties },
  ])
})

it('sends analytics of a user who isn’t signed in only if the phone isn’t in Europe', async () => {
  AppConfig.hostUrl = undefined
  const phoneRegion = vi.spyOn(AppConfig, 'phoneRegion', 'get').mockReturnValue('eu')
  analytics.track('Launch')
  await waitForPendingPromises()
  expect(service.calls).toEqual([])
  phoneRegion.mockReturnValue('us')
  analytics.track('Launch')
  await waitForPendingPromises()
  expect(sent()).toHaveLength(1)
})

it('discards the user’s properties at sign-out, even if they arrive afterwards', async () => {
  let respond: (user: AnalyticsUser) => void = () => {}
  readUser.mockReturnValueOnce(new Promise(resolve => (respond = resolve)))
  analytics.track('First')
  // Not awaited, as reset waits for the first event, which itself waits for respond. Once that
  // comes, the event goes out with Jo and only then is the user cleared. Otherwise Jo would still
  // be fresh for the second event.
  void analytics.reset()
  respond(user)
  await waitForPendingPromises()
  readUser.mockResolvedValue({ ...user, firstName: 'Ann' })
  analytics.track('Second')
  await waitForPendingPromises()
  expect(sent().at(-1)?.properties).toMatchObject({ 'First Name': 'Ann' })
})

it('drops an event without an error if the user’s properties can’t be loaded', async () => {
  readUser.mockRejectedValue(new Error('offline'))
  analytics.track('First')
  await waitForPendingPromises()
  expect(sent()).toEqual([])
})

it.each([
  [527, false, { 'Device Type': 'Feeder', 'IMEI Number': '860' }],
  [undefined, true, { 'Device Type': 'non-360 camera' }],
] as const)(
  'adds the device type of model %s, and the IMEI except during a replacement',
  async (model, isReplacementFlow, expected) => {
    const device = new BasicAnalyticsUseCase(analytics, readUser)
    device.setDevice({ imei: '860', model })
    await device.trackEvent('Added', {}, { isReplacementFlow })
    await waitForPendingPromises()
    expect(sent()[0]?.properties).toMatchObject(expected)
    // toMatchObject ignores additional properties, so the absence of the IMEI needs a check of its
    // own.
    expect('IMEI Number' in (sent()[0]?.properties ?? {})).toBe(!isReplacementFlow)
  },
)
