/*
 * Tests which errors reach the reporter and with which tags. Each test gets a fresh
 * SentryErrorTrackingService with a real throttle and gatekeeper, and checks the reports that the
 * in-memory reporter collected. The clock is fake, so that the half hour of the throttle passes at
 * once. Tests that expect reports have to call applyRegion first, as nothing is sent before.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppConfig } from '../kernel/app_config'
import { AppFailure } from '../kernel/failure'
import { InMemoryCrashReporter } from './crash_reporter'
import { getFeatureNameFromRoute, SentryErrorTrackingService } from './error_tracking'
import { EventThrottleService } from './event_throttle'
import { Gatekeeper } from './feature_flags/gatekeeper'

const minute = 60_000
let reporter: InMemoryCrashReporter
let gatekeeper: Gatekeeper
let tracking: SentryErrorTrackingService

beforeEach(() => {
  vi.useFakeTimers()
  AppConfig.hostUrl = 'https://cloud.test'
  reporter = new InMemoryCrashReporter()
  gatekeeper = new Gatekeeper()
  gatekeeper.install(new Map([['sentry', true]]))
  tracking = new SentryErrorTrackingService(reporter, new EventThrottleService(), gatekeeper, () => '/home/cameras')
})
afterEach(() => {
  vi.useRealTimers()
  // AppConfig is shared by the tests, so a changed region would otherwise leak into the next one.
  Object.assign(AppConfig, { userRegion: 'us', hostUrl: undefined })
})

it('reports nothing before the region is known, for EU users, or if the feature flag is off', () => {
  tracking.capture(new Error('early'))
  AppConfig.userRegion = 'eu'
  tracking.applyRegion()
  tracking.capture(new Error('eu'))
  AppConfig.userRegion = 'us'
  // Without an entry for 'sentry', its default value counts, which is false. The region is 'us'
  // again here, so only the flag holds back this error.
  gatekeeper.install(new Map())
  tracking.capture(new Error('off'))
  expect(reporter.reports).toEqual([])
})

it('reports a repeated error twice, then drops it until half an hour after the first report', () => {
  tracking.applyRegion()
  const error = new Error('again')
  // The captures happen after 0, 10, 20 and 31 minutes: sent, sent with the marker, dropped, and
  // sent as a first report again, because 31 minutes exceed the window of 30.
  for (const wait of [0, 10, 10, 11]) {
    vi.advanceTimersByTime(wait * minute)
    tracking.capture(error)
  }
  expect(reporter.reports.map(({ tags }) => tags['varnel.throttled'])).toEqual([undefined, 'true', undefined])
})

it('reports errors of the app, but not a weak connection or an outage of the map service', () => {
  tracking.applyRegion()
  for (const message of ['Failed to fetch', 'Map service: 503 for /styles', 'Map service: no data for /styles']) {
    tracking.capture(new Error(message))
  }
  expect(reporter.reports).toEqual([])
  // 401 isn't among the ignored statuses (408, 425, 429 and 5xx), so this one counts as an error
  // of the app.
  tracking.capture(new Error('Map service: 401 for /styles'))
  expect(reporter.reports).toHaveLength(1)
})

it('reports an error response only if it is for a sign-in', () => {
  tracking.applyRegion()
  const refused = new AppFailure('refused', 'x', { status: 500 })
  tracking.captureRefusal(refused, '/api/v2/device-management/devices')
  // Goes through the list of harmless errors, which contains each AppFailure whose kind isn't
  // 'unexpected'. captureRefusal skips that list and checks the path instead.
  tracking.capture(refused)
  tracking.captureRefusal(refused, '/api/v1/location-lookup/login')
  expect(reporter.reports).toHaveLength(1)
  expect(reporter.reports[0]?.tags).toMatchObject({
    'varnel.auth_action': 'login',
    'varnel.auth_http_status': '500',
    'varnel.feature': 'cameras',
  })
})

// An outage counts as 'server' only from status 500 on, so 404 gives 'app_logic' and 502 gives
// 'server'.
it.each([
  ['refused', 400, 'app_logic'],
  ['outage', 404, 'app_logic'],
  ['outage', 502, 'server'],
  ['unreachable', undefined, 'network'],
] as const)('tags a sign-in with the failure %s and the status %s as %s', (kind, status, type) => {
  tracking.applyRegion()
  const failure = new AppFailure(kind, 'x', status === undefined ? {} : { status })
  tracking.captureRefusal(failure, '/api/v1/location-lookup/login')
  expect(reporter.reports[0]?.tags).toMatchObject({ 'varnel.error_type': type })
})

it('determines the feature from the last known segment of the path', () => {
  expect([
    getFeatureNameFromRoute('/home/cameras/settings'),
    getFeatureNameFromRoute('/home/map'),
    getFeatureNameFromRoute('/nowhere'),
  ]).toEqual(['settings', 'camera_map', 'unknown'])
})
