/*
 * Runs the activation use case against a simulated server and fake timers, from the first check of
 * the state to completion. Each test starts a cloud in some state, begins one or more activations
 * on it, moves the clock, and then compares the published state with the requests that the server
 * accepted. Activations begun on the same cloud share its device state and the stored consent,
 * which is how interrupted and resumed setups are played through. Each activation is disposed
 * before its test ends.
 */
import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import type { OnboardModel } from '../../../cloud/api_calls/onboarding'
import { AppFailure } from '../../../kernel/failure'
import { CameraModel } from '../../../models/camera/camera_model'
import type { ActivationModel } from '../../../models/camera/device_activation_model'
import type { DeviceSettingsAndAppliedState } from '../../../models/camera/device_settings_from_server'
import type { AppLifeCycleState } from '../../../platform/life_cycle'
import { createInMemoryPreferenceStore } from '../../../storage/in_memory_preference_store'
import { sampleDeviceActivation as device } from '../../../testing/sample_device_activation'
import { ActivationUseCase } from './activation_use_case'
import { DevicesPreparedForActivationStore } from './devices_prepared_for_activation_store'

/** A server whose device completes each step immediately. */
function startCloud(first: { sim?: string; state?: string; settings?: DeviceSettingsAndAppliedState } = {}) {
  const posts: { path: string; body: OnboardModel }[] = []
  // Maps a part of a path to the failure that requests containing it get. Tests may change it
  // while an activation runs.
  const failures = new Map<string, AppFailure>()
  let now = first
  const send = async ({ method, path, body }: ApiCall<unknown>) => {
    const failure = [...failures].find(([part]) => path.includes(part))?.[1]
    // Thrown before anything is recorded, so `posts` holds accepted requests only and the device's
    // state doesn't change.
    if (failure) throw failure
    if (path.endsWith('/settings')) return first.settings
    if (method === 'POST' && path.includes('/onboard/')) {
      posts.push({ path, body: body as OnboardModel })
      // `activate` leaves the device with a working SIM card but idle; the other onboarding
      // request, `start`, makes it active at once. The next load returns this new state.
      now = path.endsWith('activate') ? { sim: 'Activated', state: 'Idle' } : { sim: 'Activated', state: 'Active' }
      return undefined
    }
    // Without a SIM state the server knows no such device, as for a camera that nobody has added.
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
  const plans = { forget: vi.fn<(id: string) => void>() }
  const settings = { save: vi.fn(async () => ({ refused: [], isWaiting: false })) }
  // Created once for each cloud, so consent given in one activation is still there for the next
  // `begin` on that cloud, but not on another one.
  const prepared = new DevicesPreparedForActivationStore(createInMemoryPreferenceStore())
  const lifeCycle = { state: new BehaviorSubject<AppLifeCycleState>('resumed') }
  const begin = (more: Partial<ActivationModel> = {}) => {
    // The cast switches off type checking for these partial services. If the use case starts to
    // need another one, the tests fail when they run, not when they are compiled.
    const services = { cloud: { send }, cameras, plans, settings, lifeCycle, prepared } as never
    const activation = new ActivationUseCase(services, { ...device, ...more })
    activation.begin()
    return activation
  }
  return { posts, failures, plans, settings, begin }
}

// Vitest calls the returned function after each test, which brings the real timers back.
beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

const eventOf = (activation: ActivationUseCase) => activation.state.value.event

test('activates and starts a new camera once, and erases its memory card only with the user’s consent', async () => {
  const { posts, begin } = startCloud()
  const interrupted = begin()
  await vi.advanceTimersByTimeAsync(60_000)
  // Even after a minute without consent there is a single request, the one for the SIM card. The
  // start has to wait, because it would erase the memory card.
  expect([eventOf(interrupted), posts.length]).toEqual(['cameraActivation', 1])
  interrupted.dispose()
  // The user resumes the setup from the device card.
  const activation = begin({ activationMode: 'onboardResumeAddToQuarrowCam' })
  await vi.advanceTimersByTimeAsync(60_000)
  // Still one request: the resumed activation found the SIM card activated and didn't repeat that
  // step. That first request explicitly asked for no formatting.
  expect(posts.map(({ body }) => body.deviceSettings?.settings.sdFormatRequired)).toEqual([false])
  activation.confirmPreparation()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(eventOf(activation)).toBe('complete')
  expect(posts.map(({ path }) => path.split('/').at(-1))).toEqual(['activate', 'start'])
  // Only now, after the confirmation, does a request ask for the memory card to be erased.
  expect(posts[1]?.body.deviceSettings?.settings).toEqual({ sdFormatRequired: true, firmwareUploadRequired: false })
  expect(posts[1]?.body.location).toMatchObject({ latitude: 32, longitude: -100 })
  activation.dispose()
  // The user's consent to erase the memory card doesn't apply to another activation, since the camera may have
  // another card by then.
  const nextActivation = begin()
  expect(nextActivation.state.value.isPrepared).toBe(false)
  nextActivation.dispose()
})

// The last column lists the expected calls with their arguments. A device unknown to the server
// has its old plan forgotten once; one that is already there causes no call.
test.each([
  ['a device that was removed and is added again', {}, [['301_86']]],
  ['a resumed setup, whose plan may be paid', { sim: 'Activated', state: 'Idle' }, []],
])('forgets only the plan that a device had before it was removed: %s', async (_, first, forgotten) => {
  const { plans, begin } = startCloud(first)
  const activation = begin()
  activation.confirmPreparation()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(eventOf(activation)).toBe('complete')
  expect(plans.forget.mock.calls).toEqual(forgotten)
  activation.dispose()
})

test('never sends new settings if the current ones can’t be read', async () => {
  const { posts, failures, begin } = startCloud({ sim: 'Deactivated', state: 'Active' })
  failures.set('/settings', new AppFailure('outage', 'down', { status: 500 }))
  const activation = begin()
  await vi.advanceTimersByTimeAsync(30_000)
  // The SIM card needs activating, but that request would carry settings. Since the current ones
  // are unreadable, the use case gives up without sending it.
  expect(eventOf(activation)).toBe('innerError')
  expect(posts).toEqual([])
  failures.clear()
  activation.begin()
  await vi.advanceTimersByTimeAsync(1000)
  // Beginning again on the same object is what the retry button does. Just the SIM request
  // follows, because this test never confirms the preparation.
  expect(posts).toHaveLength(1)
  activation.dispose()
})

test('stops after several failed activation requests, even if the device can be loaded', async () => {
  const { failures, begin } = startCloud({ sim: 'Deactivated', state: 'Idle' })
  // Loading the device still works, since only paths containing `activate` fail. Successful loads
  // in between must not keep the activation from giving up.
  failures.set('activate', new AppFailure('outage', 'down', { status: 500 }))
  const activation = begin()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(eventOf(activation)).toBe('innerError')
  activation.dispose()
})

test('doesn’t ask again for the preparation after a short break, or if the server is waiting for the device', async () => {
  const { begin } = startCloud()
  const first = begin()
  first.confirmPreparation()
  // No time passes on the fake clock between the two activations, so the stored consent is still
  // fresh.
  first.dispose()
  const second = begin()
  expect(second.state.value.isPrepared).toBe(true)
  second.dispose()
  // This cloud has its own empty store, so being prepared here follows from the `Onboarding` state
  // and not from an earlier confirmation.
  const awaited = startCloud({ sim: 'Activated', state: 'Onboarding' }).begin()
  await vi.advanceTimersByTimeAsync(100)
  expect(awaited.state.value).toMatchObject({ isPrepared: true, event: 'cameraAwaiting' })
  awaited.dispose()
})

test('asks again before erasing the memory card of a camera whose activation has timed out', async () => {
  const { posts, begin } = startCloud({ sim: 'Activated', state: 'TimeoutOnboarding' })
  const later = begin()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(later.state.value).toMatchObject({ isPrepared: false, hasTimedOut: true, event: 'cameraActivation' })
  expect(posts).toEqual([])
  later.confirmPreparation()
  // Disposed right after the confirmation, before the clock moves. The next activation takes up
  // the stored consent and gets to `cameraAwaiting` within 100 ms.
  later.dispose()
  const soon = begin()
  await vi.advanceTimersByTimeAsync(100)
  expect(soon.state.value).toMatchObject({ isPrepared: true, hasTimedOut: true, event: 'cameraAwaiting' })
  soon.dispose()
  const feeder = startCloud({ sim: 'Activated', state: 'TimeoutOnboarding' }).begin({ model: 527 })
  await vi.advanceTimersByTimeAsync(100)
  // A feeder's storage isn't erased, so it counts as prepared without any confirmation, even after
  // a timeout.
  expect(feeder.state.value).toMatchObject({ isPrepared: true, hasTimedOut: true })
  feeder.dispose()
})

test('continues after a lost connection', async () => {
  const { failures, begin } = startCloud()
  failures.set('', new AppFailure('unreachable', 'no line'))
  const activation = begin()
  activation.confirmPreparation()
  await vi.advanceTimersByTimeAsync(60_000)
  // An unreachable server isn't a problem to stop at: after a minute the activation is still
  // checking. The failures with status 500 above end in `innerError` within 30 seconds instead.
  expect(activation.state.value).toMatchObject({ event: 'currentStateCheck', isConnectionLost: true })
  failures.clear()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(activation.state.value).toMatchObject({ event: 'complete', isConnectionLost: false })
  activation.dispose()
})

test('waits for the battery type of a feeder, and doesn’t erase its storage', async () => {
  const { posts, begin } = startCloud()
  const activation = begin({ model: 527 })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(eventOf(activation)).toBe('deviceBatterySetting')
  activation.chooseBattery('lead12Volt')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(eventOf(activation)).toBe('complete')
  // The SIM card is activated before the battery type is known, so the type goes with the start
  // request, in the server's spelling `Lead12Volt`.
  expect(posts[0]?.body.deviceSettings?.settings).not.toHaveProperty('batteryType')
  const settings = posts[1]?.body.deviceSettings?.settings
  expect(settings).toMatchObject({ batteryType: 'Lead12Volt' })
  expect(settings).not.toHaveProperty('sdFormatRequired')
  activation.dispose()
})

test('sends the battery type of a feeder even if the server is already waiting for it', async () => {
  const { posts, begin } = startCloud({ sim: 'Activated', state: 'Onboarding' })
  const activation = begin({ model: 527 })
  await vi.advanceTimersByTimeAsync(1000)
  expect(eventOf(activation)).toBe('deviceBatterySetting')
  activation.chooseBattery('lead12Volt')
  await vi.advanceTimersByTimeAsync(20_000)
  // The SIM card already works, so the one request is the start, sent again to deliver the battery
  // type. The array has to match in length as well.
  expect(posts.map(({ body }) => body.deviceSettings?.settings)).toMatchObject([{ batteryType: 'Lead12Volt' }])
  activation.dispose()
})

test('adds the battery type to settings from an earlier attempt', async () => {
  // Settings that the server already holds and that haven't reached the device yet.
  const earlierSettings = {
    status: 'pending',
    timestampMs: 0,
    values: new Map([['feedingType', 'corn']]),
    onTheWay: new Set(''),
  }
  const { posts, settings, begin } = startCloud({
    sim: 'Activated',
    state: 'Idle',
    settings: earlierSettings as DeviceSettingsAndAppliedState,
  })
  const activation = begin({ model: 527 })
  await vi.advanceTimersByTimeAsync(1000)
  activation.chooseBattery('lead6Volt')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(settings.save.mock.calls).toMatchObject([[{ id: '301_86' }, { batteryType: 'lead6Volt' }]])
  // The battery type was saved on its own through the settings service. The start request then
  // carries no settings, which leaves the earlier `feedingType` alone.
  expect(posts.map(({ body }) => body.deviceSettings)).toEqual([undefined])
  expect(eventOf(activation)).toBe('complete')
  activation.dispose()
})

test('sends no request twice if the battery type is chosen early', async () => {
  const { posts, begin } = startCloud()
  const activation = begin({ model: 527 })
  // Chosen before the first response has arrived, so the choice falls into a running step. It must
  // not set off a second chain of requests next to the first.
  activation.chooseBattery('lead12Volt')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(posts.map(({ path }) => path.split('/').at(-1))).toEqual(['activate', 'start'])
  activation.dispose()
})

test('keeps the settings and the memory card’s content when the SIM card is changed', async () => {
  const { posts, failures, begin } = startCloud({ sim: 'Activated', state: 'Active' })
  const change = { activationMode: 'simChange', carrier: 'verizon' } as const
  const activation = begin(change)
  await vi.advanceTimersByTimeAsync(1000)
  // The device works already, but its carrier isn't the chosen one, so its SIM card is activated.
  // Leaving the settings out keeps those the camera has.
  expect(posts[0]?.body.deviceSettings).toBeUndefined()
  expect(activation.state.value.erasesStorage).toBe(false)
  activation.dispose()

  failures.set('activate', new AppFailure('refused', 'no', { status: 409, code: 'DeviceAlreadyAdded' }))
  const refused = begin(change)
  await vi.advanceTimersByTimeAsync(1000)
  // The same code means `cameraAddedToUser` in getActivationProblemByCode, and the page takes that
  // event as a finished SIM change. Here it has to become a failure, or a refused change would be
  // announced as successful.
  expect(eventOf(refused)).toBe('simActivationFailed')
  refused.dispose()
})
