/*
 * Tests how flags are loaded, retried, limited in time and refreshed, with a mocked `fetch`, a
 * fake clock and a real Gatekeeper. The tests look at the requests that were sent and at what the
 * gatekeeper answers afterwards. The life cycle state is one subject for all tests, so use cases
 * of earlier tests stay subscribed to it.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppNameAndVersion } from '../../platform/app_name_and_version'
import { DeviceInfoManager } from '../../platform/device_info'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import type { FeatureFlagUser } from '../current_user'
import { FlagDuzuvUseCase } from './flag_duzuv_use_case'
import { Gatekeeper } from './gatekeeper'

const fetchMock = vi.fn<typeof fetch>()
/**
 * The body of a Response can be read only once, so a test with several requests needs a new one
 * for each.
 */
const createResponse = (body: unknown) => new Response(JSON.stringify(body))
const createGatekeeper = () => new Gatekeeper()

const state = new BehaviorSubject<AppLifeCycleState>('resumed')

/**
 * Without `findUser`, nobody is signed in, and the flags are requested without an identity. The
 * build number 'x' isn't numeric, which is why a test below expects 0 for it.
 */
function make(gatekeeper: Gatekeeper, findUser = async (): Promise<FeatureFlagUser | undefined> => undefined) {
  const packageInfo = new AppNameAndVersion('Quarrow Cam', '6.5.0', 'x')
  return new FlagDuzuvUseCase({
    gatekeeper,
    packageInfo,
    deviceInfo: new DeviceInfoManager(),
    findUser,
    lifeCycle: { state },
  } as never)
}

beforeEach(() => {
  vi.useFakeTimers()
  // mockReset also removes the responses and recorded calls of the previous test.
  vi.stubGlobal('fetch', fetchMock.mockReset())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('uses default values for flags that the service doesn’t send', async () => {
  const gatekeeper = createGatekeeper()
  expect([gatekeeper.isOn('mixpanel'), gatekeeper.isOn('sentry')]).toEqual([true, false])
  fetchMock.mockResolvedValue(createResponse([{ feature: { name: 'sentry' }, enabled: true }]))
  await make(gatekeeper).initWithRetries()
  expect([gatekeeper.isOn('mixpanel'), gatekeeper.isOn('sentry')]).toEqual([true, true])
})

it('requests the flags with the ID and the available properties of the user', async () => {
  fetchMock.mockResolvedValue(createResponse({ flags: [] }))
  await make(createGatekeeper(), async () => ({ id: 1234, registeredAtSeconds: 1684842432 })).initWithRetries()
  const { identifier, traits } = JSON.parse(String(fetchMock.mock.calls[0]?.[1]?.body))
  expect(identifier).toBe('1234')
  const sentTraits = Object.fromEntries(
    traits.map(({ trait_key, trait_value }: Record<string, unknown>) => [trait_key, trait_value]),
  )
  expect(sentTraits).toMatchObject({
    userId: '1234',
    registrationDate: '2023-05-23 11:47:12',
    region: 'US',
    buildNumber: 0,
  })
  // The user has no email here, and unknown properties are left out instead of being sent empty.
  expect(sentTraits).not.toHaveProperty('email')
})

it('tries three times, with pauses of 100 and 200 ms', async () => {
  fetchMock.mockRejectedValue(new TypeError('Failed to fetch'))
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when the third attempt fails.
  const start = expect(make(createGatekeeper()).initWithRetries()).rejects.toThrow('Failed to fetch')
  await vi.advanceTimersByTimeAsync(100)
  expect(fetchMock).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(200)
  expect(fetchMock).toHaveBeenCalledTimes(3)
  await start
})

it('stops waiting after six seconds without a response', async () => {
  // This promise never settles, so only the time limit can end the wait.
  fetchMock.mockReturnValue(new Promise(() => {}))
  const onReady = vi.fn()
  void make(createGatekeeper()).startWithinLimit().then(onReady)
  await vi.advanceTimersByTimeAsync(5999)
  expect(onReady).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(onReady).toHaveBeenCalledOnce()
})

it('ignores a late response to an older request', async () => {
  const gatekeeper = createGatekeeper()
  const flags = make(gatekeeper)
  const sentry = (enabled: boolean) => createResponse([{ feature: { name: 'sentry' }, enabled }])
  let respondLate: (response: Response) => void = () => {}
  // The first request stays open until respondLate is called. The second one gets its response at
  // once.
  fetchMock.mockReturnValueOnce(new Promise(resolve => (respondLate = resolve))).mockResolvedValue(sentry(true))
  const first = flags.initWithRetries()
  await flags.initWithRetries()
  // Request 2 has been applied by now, so the response to request 1 is discarded and 'sentry'
  // stays on.
  respondLate(sentry(false))
  await first
  expect(gatekeeper.isOn('sentry')).toBe(true)
})

it('reloads the flags when the user returns to the app, if a flag says so, but not for a user who has signed out', async () => {
  const flags = [{ feature: { name: 'old_file_manager_api' }, enabled: true }]
  // Only the request for a signed-in user has a body, and its response wraps the list in an
  // object. The request without a user gets the bare list.
  fetchMock.mockImplementation(async (_, init) => createResponse(init?.body ? { flags } : flags))
  const findUser = vi.fn(async (): Promise<FeatureFlagUser | undefined> => ({ id: 7, email: 'jo@x.com' }))
  await make(createGatekeeper(), findUser).initWithRetries()
  state.next('paused')
  findUser.mockResolvedValue(undefined)
  expect(fetchMock).toHaveBeenCalledOnce()
  state.next('resumed')
  // Nothing returns the promise of the refresh, so the test has to poll for the second request.
  await vi.waitFor(() => expect(fetchMock).toHaveBeenCalledTimes(2))
  expect(fetchMock.mock.calls.map(([, init]) => String(init?.body).includes('jo@x.com'))).toEqual([true, false])
})
