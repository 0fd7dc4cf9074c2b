import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppNameAndVersion } from '../../platform/app_name_and_version'
import { DeviceInfoManager } from '../../platform/device_info'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import type { FeatureFlagUser } from '../current_user'
import { FlagDuzuvUseCase } from './flag_duzuv_use_case'
import { Gatekeeper } from './gatekeeper'

const fetchMock = vi.fn<typeof fetch>()
const answer = (body: unknown) => new Response(JSON.stringify(body))
const gatekeeper = () => new Gatekeeper()

const state = new BehaviorSubject<AppLifeCycleState>('resumed')

function make(keeper: Gatekeeper, user?: FeatureFlagUser) {
  const packageInfo = new AppNameAndVersion('Quarrow Cam', '6.5.0', 'x')
  return new FlagDuzuvUseCase(keeper, packageInfo, new DeviceInfoManager(), async () => user, { state })
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', fetchMock.mockReset())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('reads defaults until the service has told otherwise', async () => {
  const keeper = gatekeeper()
  expect([keeper.isOn('mixpanel'), keeper.isOn('sentry')]).toEqual([true, false])
  fetchMock.mockResolvedValue(answer([{ feature: { name: 'sentry' }, enabled: true }]))
  await make(keeper).initWithRetries()
  expect([keeper.isOn('mixpanel'), keeper.isOn('sentry')]).toEqual([true, true])
})

it('asks for the signed-in user with what is known of them', async () => {
  fetchMock.mockResolvedValue(answer({ flags: [] }))
  await make(gatekeeper(), { id: 1234, registeredAtSeconds: 1684842432 }).initWithRetries()
  const { identifier, traits } = JSON.parse(String(fetchMock.mock.calls[0]?.[1]?.body))
  expect(identifier).toBe('1234')
  const told = Object.fromEntries(
    traits.map(({ trait_key, trait_value }: Record<string, unknown>) => [trait_key, trait_value]),
  )
  expect(told).toMatchObject({ userId: '1234', registrationDate: '2023-05-23 11:47:12', region: 'US', buildNumber: 0 })
  expect(told).not.toHaveProperty('email')
})

it('tries three times, 100 and 200 ms apart', async () => {
  fetchMock.mockRejectedValue(new TypeError('Failed to fetch'))
  const start = expect(make(gatekeeper()).initWithRetries()).rejects.toThrow('Failed to fetch')
  await vi.advanceTimersByTimeAsync(100)
  expect(fetchMock).toHaveBeenCalledTimes(2)
  await vi.advanceTimersByTimeAsync(200)
  expect(fetchMock).toHaveBeenCalledTimes(3)
  await start
})

it('lets the app go on after six seconds without an answer', async () => {
  fetchMock.mockReturnValue(new Promise(() => {}))
  const goOn = vi.fn()
  void make(gatekeeper()).startWithinLimit().then(goOn)
  await vi.advanceTimersByTimeAsync(5999)
  expect(goOn).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(goOn).toHaveBeenCalledOnce()
})

it('keeps the newer answer when an older question is answered later', async () => {
  const keeper = gatekeeper()
  const flags = make(keeper)
  const sentry = (enabled: boolean) => answer([{ feature: { name: 'sentry' }, enabled }])
  let answerLate: (response: Response) => void = () => {}
  fetchMock.mockReturnValueOnce(new Promise(resolve => (answerLate = resolve))).mockResolvedValue(sentry(true))
  const first = flags.initWithRetries()
  await flags.initWithRetries()
  answerLate(sentry(false))
  await first
  expect(keeper.isOn('sentry')).toBe(true)
})

it('asks again when the user comes back, where the service wants that', async () => {
  fetchMock.mockImplementation(async () => answer([{ feature: { name: 'old_file_manager_api' }, enabled: true }]))
  await make(gatekeeper()).initWithRetries()
  state.next('paused')
  expect(fetchMock).toHaveBeenCalledOnce()
  state.next('resumed')
  expect(fetchMock).toHaveBeenCalledTimes(2)
})
