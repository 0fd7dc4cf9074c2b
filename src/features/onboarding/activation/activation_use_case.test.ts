import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Operation } from '../../../cloud/operation'
import type { OnboardModel } from '../../../cloud/operations/onboarding'
import { AppFailure } from '../../../kernel/failure'
import type { ActivationModel } from '../../../models/camera/activation_model'
import { CameraModel } from '../../../models/camera/camera_model'
import type { DeviceValues } from '../../../models/camera/device_settings'
import type { LifeCycleState } from '../../../platform/life_cycle'
import { choicesInMemory } from '../../../storage/choices_in_memory'
import { sampleDevice as device } from '../../../testing/sample_device'
import { ActivationUseCase } from './activation_use_case'
import { PreparedDevices } from './prepared_devices'

/** A cloud whose device does each next step as soon as it's asked to. */
function startCloud(first: { sim?: string; state?: string; settings?: DeviceValues } = {}) {
  const posts: { path: string; body: OnboardModel }[] = []
  const faults = new Map<string, AppFailure>()
  let now = first
  const send = async ({ method, path, body }: Operation<unknown>) => {
    const fault = [...faults].find(([part]) => path.includes(part))?.[1]
    if (fault) throw fault
    if (path.endsWith('/settings')) return first.settings
    if (method === 'POST' && path.includes('/onboard/')) {
      posts.push({ path, body: body as OnboardModel })
      now = path.endsWith('activate') ? { sim: 'Activated', state: 'Idle' } : { sim: 'Activated', state: 'Active' }
      return undefined
    }
    if (!now.sim) return undefined
    return CameraModel.parse({
      deviceId: 1,
      physicalDeviceIdentifier: '301_86',
      deviceModel: '301',
      simStatus: now.sim,
      lifecycleState: now.state,
    })
  }
  const cameras = { refreshItem: async () => {} }
  const settings = { save: vi.fn(async () => ({ refused: [], isWaiting: false })) }
  const prepared = new PreparedDevices(choicesInMemory())
  const lifeCycle = { state: new BehaviorSubject<LifeCycleState>('resumed') }
  const begin = (more: Partial<ActivationModel> = {}) => {
    const wanted = { ...device, ...more }
    const activation = new ActivationUseCase({ send: send as never }, cameras, settings, lifeCycle, prepared, wanted)
    activation.begin()
    return activation
  }
  return { posts, faults, settings, begin }
}

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

const eventOf = (activation: ActivationUseCase) => activation.state.value.event

test('a new camera is activated once and started once, and its card is erased only when its user has agreed', async () => {
  const { posts, begin } = startCloud()
  const left = begin()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([eventOf(left), posts.length]).toEqual(['cameraActivation', 1])
  left.dispose()
  // They go on from its card, and have changed their mind.
  const activation = begin({ activationMode: 'onboardResumeAddToQuarrowCam' })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(posts.map(({ body }) => body.deviceSettings?.settings.sdFormatRequired)).toEqual([false])
  activation.prepare()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(eventOf(activation)).toBe('complete')
  expect(posts.map(({ path }) => path.split('/').at(-1))).toEqual(['activate', 'start'])
  expect(posts[1]?.body.deviceSettings?.settings).toEqual({ sdFormatRequired: true, firmwareUploadRequired: false })
  expect(posts[1]?.body.location).toMatchObject({ latitude: 32, longitude: -100 })
  activation.dispose()
  // They have agreed to one start, not to another one of the same camera with another card.
  const anew = begin()
  expect(anew.state.value.isPrepared).toBe(false)
  anew.dispose()
})

test('settings that can’t be read never lead to new ones', async () => {
  const { posts, faults, begin } = startCloud({ sim: 'Deactivated', state: 'Active' })
  faults.set('/settings', new AppFailure('outage', 'down', { status: 500 }))
  const activation = begin()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(eventOf(activation)).toBe('innerError')
  expect(posts).toEqual([])
  faults.clear()
  activation.begin()
  await vi.advanceTimersByTimeAsync(1000)
  expect(posts).toHaveLength(1)
  activation.dispose()
})

test('a cloud that can’t activate it is given up, though it can tell of the device', async () => {
  const { faults, begin } = startCloud({ sim: 'Deactivated', state: 'Idle' })
  faults.set('activate', new AppFailure('outage', 'down', { status: 500 }))
  const activation = begin()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(eventOf(activation)).toBe('innerError')
  activation.dispose()
})

test('who comes back soon isn’t asked again, nor who has the device awaited', async () => {
  const { begin } = startCloud()
  const first = begin()
  first.prepare()
  first.dispose()
  const second = begin()
  expect(second.state.value.isPrepared).toBe(true)
  second.dispose()
  const awaited = startCloud({ sim: 'Activated', state: 'Onboarding' }).begin()
  await vi.advanceTimersByTimeAsync(100)
  expect(awaited.state.value).toMatchObject({ isPrepared: true, event: 'cameraAwaiting' })
  awaited.dispose()
})

test('a camera that was awaited in vain may have another card by now: it’s erased only after a new word', async () => {
  const { posts, begin } = startCloud({ sim: 'Activated', state: 'TimeoutOnboarding' })
  const later = begin()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(later.state.value).toMatchObject({ isPrepared: false, hasTimedOut: true, event: 'cameraActivation' })
  expect(posts).toEqual([])
  later.prepare()
  later.dispose()
  const soon = begin()
  await vi.advanceTimersByTimeAsync(100)
  expect(soon.state.value).toMatchObject({ isPrepared: true, hasTimedOut: true, event: 'cameraAwaiting' })
  soon.dispose()
  const feeder = startCloud({ sim: 'Activated', state: 'TimeoutOnboarding' }).begin({ model: 527 })
  await vi.advanceTimersByTimeAsync(100)
  expect(feeder.state.value).toMatchObject({ isPrepared: true, hasTimedOut: true })
  feeder.dispose()
})

test('a lost line is ridden out', async () => {
  const { faults, begin } = startCloud()
  faults.set('', new AppFailure('unreachable', 'no line'))
  const activation = begin()
  activation.prepare()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(activation.state.value).toMatchObject({ event: 'currentStateCheck', isLineLost: true })
  faults.clear()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(activation.state.value).toMatchObject({ event: 'complete', isLineLost: false })
  activation.dispose()
})

test('a feeder waits for its battery, whose card isn’t erased', async () => {
  const { posts, begin } = startCloud()
  const activation = begin({ model: 527 })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(eventOf(activation)).toBe('deviceBatterySetting')
  activation.chooseBattery('lead12Volt')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(eventOf(activation)).toBe('complete')
  expect(posts[0]?.body.deviceSettings?.settings).not.toHaveProperty('batteryType')
  const settings = posts[1]?.body.deviceSettings?.settings
  expect(settings).toMatchObject({ batteryType: 'Lead12Volt' })
  expect(settings).not.toHaveProperty('sdFormatRequired')
  activation.dispose()
})

test('the cloud hears of the battery of a feeder that it awaits already', async () => {
  const { posts, begin } = startCloud({ sim: 'Activated', state: 'Onboarding' })
  const activation = begin({ model: 527 })
  await vi.advanceTimersByTimeAsync(1000)
  expect(eventOf(activation)).toBe('deviceBatterySetting')
  activation.chooseBattery('lead12Volt')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(posts.map(({ body }) => body.deviceSettings?.settings)).toMatchObject([{ batteryType: 'Lead12Volt' }])
  activation.dispose()
})

test('the battery joins the settings that an earlier try has left', async () => {
  const left = { status: 'pending', timestampMs: 0, values: new Map([['feedingType', 'corn']]), onTheWay: new Set('') }
  const { posts, settings, begin } = startCloud({ sim: 'Activated', state: 'Idle', settings: left as DeviceValues })
  const activation = begin({ model: 527 })
  await vi.advanceTimersByTimeAsync(1000)
  activation.chooseBattery('lead6Volt')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(settings.save.mock.calls).toMatchObject([[{ id: '301_86' }, { batteryType: 'lead6Volt' }]])
  expect(posts.map(({ body }) => body.deviceSettings)).toEqual([undefined])
  expect(eventOf(activation)).toBe('complete')
  activation.dispose()
})

test('a battery that is chosen early doubles nothing', async () => {
  const { posts, begin } = startCloud()
  const activation = begin({ model: 527 })
  activation.chooseBattery('lead12Volt')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(posts.map(({ path }) => path.split('/').at(-1))).toEqual(['activate', 'start'])
  activation.dispose()
})

test('a camera that gets another SIM card keeps its settings and what is on its memory card', async () => {
  const { posts, faults, begin } = startCloud({ sim: 'Activated', state: 'Active' })
  const change = { activationMode: 'simChange', carrier: 'verizon' } as const
  const activation = begin(change)
  await vi.advanceTimersByTimeAsync(1000)
  expect(posts[0]?.body.deviceSettings).toBeUndefined()
  expect(activation.state.value.erasesStorage).toBe(false)
  activation.dispose()

  faults.set('activate', new AppFailure('refused', 'no', { status: 409, code: 'DeviceAlreadyAdded' }))
  const refused = begin(change)
  await vi.advanceTimersByTimeAsync(1000)
  expect(eventOf(refused)).toBe('simActivationFailed')
  refused.dispose()
})
