import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { OnDemandState, OnDemandStateError, OnDemandType } from '../../models/camera/current_camera_activity'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import type { PreferenceStore } from '../../storage/preference_store'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import type { FinalPurchaseResult, PurchaseProcessor } from '../plans/purchases'
import { EnablePhotoRequestsUseCase } from './photo_or_video_requests/enable_photo_requests_use_case'
import { OnDemandUseCase } from './photo_or_video_requests/on_demand_use_case'
import { PhotoOrVideoRequestBloc } from './photo_or_video_requests/photo_or_video_request_bloc'
import type { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

const cameras = ['608', '527', '300', '301'].map((model, at) =>
  AppCameraModel.parse({
    id: `${model}_${at}`,
    model: Number(model),
    cloudId: at,
    imei: '1',
    name: model,
    email: '',
    onDemandState: model === '300' ? 'off' : 'onDemandEnabled',
    imagePaths: ['old?Signature=1'],
  }),
)
const [camera] = cameras as [AppCameraModel]

let devices: LocalCamerasUseCase
let lifeCycle: BehaviorSubject<AppLifeCycleState>
let requests: OnDemandUseCase
let bloc: PhotoOrVideoRequestBloc
let preferences: PreferenceStore
/** The error with which the server refuses requests. Undefined if it accepts them. */
let refusal: AppFailure | undefined
let delay: Promise<void> | undefined
let state: OnDemandState
let error: OnDemandStateError
const polled: (readonly string[])[] = []
const send = vi.fn(async ({ method, query }: ApiCall<unknown>) => {
  if (method === 'POST') {
    await delay
    if (refusal) throw refusal
    return undefined
  }
  const ids = query?.['physicalDeviceIdentifier[]'] as readonly string[]
  polled.push(ids)
  return ids.includes(camera.id)
    ? [
        {
          physicalDeviceIdentifiers: camera.id,
          deviceState: { onDemandState: state, onDemandError: error, newPhotoCounter: 2 },
        },
      ]
    : []
})
const pay = vi.fn<PurchaseProcessor['pay']>()
/** What the server has as the camera's latest photo or video when a request has ended. */
let latest: Partial<AppCameraModel>
const refreshItem = vi.fn(async (id: string) => {
  devices.cameras.change(id, () => ({ imagePaths: ['new?Signature=2'], ...latest }))
})
const showMessage = vi.fn()
const after = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const ask = (type: OnDemandType = 'photo') => bloc.request(camera, type)
const messages = () => showMessage.mock.calls.map(([text]) => text)

function open(): PhotoOrVideoRequestBloc {
  const feedback = { showMessage, clearMessage: vi.fn() }
  return new PhotoOrVideoRequestBloc({
    requests,
    devices,
    cameras: { refreshItem },
    statusEvents: { request: { reload: vi.fn() } },
    gallery: { outdate: vi.fn() },
    feedback,
    preferences,
    automaticPurchases: { isAllowedFor: async () => false },
  } as never)
}

beforeEach(() => {
  vi.useFakeTimers()
  devices = createLocalCamerasUseCaseForTests()
  devices.cameras.setCached(cameras)
  lifeCycle = new BehaviorSubject<AppLifeCycleState>('resumed')
  refusal = undefined
  delay = undefined
  latest = { isOnDemandImage: true }
  state = 'photoRequested'
  error = 'none'
  polled.length = 0
  vi.clearAllMocks()
  const network = { hasNetwork: true }
  requests = new OnDemandUseCase({
    cloud: { send },
    devices,
    lifeCycle: { state: lifeCycle },
    connectivity: network,
    loadPurchases: async () => ({
      pay,
    }),
  } as never)
  preferences = createInMemoryPreferenceStore()
  bloc = open()
})
afterEach(() => {
  for (const each of [bloc, requests, devices]) each.dispose()
  vi.useRealTimers()
})

it('polls nothing while no request is pending, and rarely while a page shows the devices', async () => {
  state = 'onDemandEnabled'
  const hourMs = 3_600_000
  await after(hourMs)
  expect(polled).toEqual([])
  const leave = requests.watch()
  await after(hourMs - 1)
  expect(polled).toHaveLength(12)
  expect(polled[0]).toEqual(['608_0', '301_3'])
  expect(devices.cameras.find(camera.id)?.newPhotoCounter).toBe(2)
  lifeCycle.next('paused')
  await after(hourMs)
  leave()
  lifeCycle.next('resumed')
  await after(hourMs)
  expect(polled).toHaveLength(12)
})

it('notices soon that a live view has ended while a page shows the camera', async () => {
  devices.cameras.change(camera.id, () => ({ onDemandState: 'streamStarted' }))
  await after(60_000)
  expect(polled).toEqual([])
  const leave = requests.watch()
  state = 'streamStopRequested'
  await after(10_000)
  state = 'onDemandEnabled'
  await after(10_000)
  expect(devices.cameras.find(camera.id)?.onDemandState).toBe('onDemandEnabled')
  leave()
})

it('shows a requested photo wherever the user is in the app', async () => {
  await ask()
  expect(devices.cameras.find(camera.id)?.onDemandState).toBe('photoRequested')
  state = 'photoConfirmed'
  await after(10_000)
  expect(polled).toEqual([['608_0']])
  lifeCycle.next('paused')
  await after(60_000)
  // While the app was in the background, the photo was uploaded. The camera accepts requests again.
  state = 'onDemandEnabled'
  lifeCycle.next('resumed')
  await after(0)
  expect(refreshItem).toHaveBeenCalledExactlyOnceWith(camera.id)
  expect(messages()).toEqual(['Photo from 608 has arrived.'])
  await after(60_000)
  expect(polled).toHaveLength(2)
})

it('shows no message about a photo that was requested months ago', async () => {
  await ask()
  bloc.dispose()
  vi.setSystemTime(Date.now() + 90 * 24 * 3_600_000)
  bloc = open()
  state = 'photoUploaded'
  await after(10_000)
  expect([refreshItem.mock.calls.length, messages()]).toEqual([1, []])
})

it.each([
  ['video', { isOnDemandImage: true, isVideoContent: true }, ['Video from 608 has arrived.']],
  [
    'photo that somebody else requested',
    { isOnDemandImage: true, isVideoContent: false },
    ['Photo from 608 has arrived.'],
  ],
  ['photo that the camera took by itself', { isOnDemandImage: false }, []],
  ['photo that was there before', { isOnDemandImage: true, imagePaths: ['old?Signature=2'] }, []],
])('after a request for a video, announces what has arrived: a %s', async (_, arrived, announced) => {
  await ask('video')
  latest = arrived
  state = 'photoUploaded'
  await after(10_000)
  expect(messages()).toEqual(announced)
})

it('shows the result of a request once, also after a restart', async () => {
  await ask('video')
  bloc.dispose()
  bloc = open()
  state = 'photoUploaded'
  await after(10_000)
  expect(messages()).toHaveLength(1)
  for (const next of ['photoRequested', 'photoUploaded'] as const) {
    state = next
    await after(10_000)
  }
  expect(messages()).toHaveLength(1)
})

it.each([
  ['none', 'didn’t answer'],
  ['lowBatteryNight', 'too low'],
] as const)('shows a timeout and its reason for a while, then allows a new request: %s', async (why, words) => {
  await ask('video')
  state = 'photoRequestTimeout'
  error = why
  await after(10_000)
  expect([bloc.requestStates.value.get(camera.id), messages()]).toEqual(['timedOut', [expect.stringContaining(words)]])
  await after(10_000)
  expect(bloc.requestStates.value.size).toBe(0)
  expect(refreshItem).not.toHaveBeenCalled()
})

it('sends a request only once, also right after a timeout', async () => {
  await ask()
  state = 'photoRequestTimeout'
  await after(10_000)
  let answer = () => {}
  delay = new Promise(resolve => {
    answer = resolve
  })
  const again = ask()
  await after(20_000)
  expect(bloc.requestStates.value.get(camera.id)).toBe('sending')
  state = 'photoRequested'
  answer()
  await again
  expect(bloc.requestStates.value.size).toBe(0)
})

it.each([
  ['ODStateNotSupported', 'can’t capture now'],
  ['photoOnDemandSubscriptionLimit', 'didn’t get your request'],
  ['PaymentError', 'bank declined the card'],
])('explains why a request was refused: %s', async (code, words) => {
  refusal = new AppFailure('refused', 'on purpose', { status: 400, code })
  await ask()
  expect(messages()).toEqual([expect.stringContaining(words)])
  expect(devices.cameras.find(camera.id)?.onDemandState).toBe('onDemandEnabled')
})

it.each<[FinalPurchaseResult, string | undefined]>([
  [{ outcome: 'paid' }, undefined],
  [{ outcome: 'notPaid' }, 'didn’t get your request'],
  [{ outcome: 'untraceable' }, 'may still send it'],
  [{ outcome: 'otherPayment' }, 'Another payment'],
  [{ outcome: 'notStored' }, 'Nothing was ordered or charged'],
  [{ outcome: 'refused', refusal: new AppFailure('refused', 'no', { code: 'PaymentError' }) }, 'declined the card'],
])('buys a video like anything else that is charged, and shows the result: %o', async (result, words) => {
  pay.mockResolvedValueOnce(result)
  await bloc.request(camera, 'video', true)
  expect(messages()).toEqual(words ? [expect.stringContaining(words)] : [])
  expect(devices.cameras.find(camera.id)?.onDemandState).toBe(words ? 'onDemandEnabled' : 'photoRequested')
  expect(send).not.toHaveBeenCalled()
})

it.each([
  ['PhotoOnDemandSubscriptionLimit', 'photoLimitReached'],
  ['VideoOnDemandSubscriptionLimit', 'videoLimitReached'],
])('returns a reached plan limit to the caller without showing a message: %s', async (code, limit) => {
  refusal = new AppFailure('refused', 'on purpose', { status: 400, code })
  expect(await ask()).toBe(limit)
  expect(messages()).toEqual([])
  // The plan may have been paused on another phone.
  expect(refreshItem).toHaveBeenCalledExactlyOnceWith(camera.id)
})

it('turns on on-demand requests without queuing the change', async () => {
  const save = vi.fn()
  await new EnablePhotoRequestsUseCase({ save }, devices).turnOn(camera)
  expect(save).toHaveBeenCalledExactlyOnceWith(camera, { onDemand: true }, { canWait: false })
  expect(devices.cameras.find(camera.id)?.onDemandState).toBe('onDemandPending')
})
