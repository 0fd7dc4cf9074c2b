import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { OnDemandUseCase } from './photo_or_video_requests/on_demand_use_case'
import { PhotoOrVideoRequestBloc } from './photo_or_video_requests/photo_or_video_request_bloc'

// Tests what happens if the user asks a camera for a video and the connection breaks before the server's response
// arrives. Each video costs money, so the app must not send the request twice.

const camera = AppCameraModel.parse({
  id: '608_0',
  model: 608,
  cloudId: 0,
  imei: '1',
  name: 'Creek',
  email: '',
  onDemandState: 'onDemandEnabled',
  imagePaths: ['old'],
})

/** The camera's state, by the number of seconds since the request. */
const steps = [
  [5, 'VideoRequested'],
  [12, 'PhotoRequestConfirmed'],
  [26, 'PhotoUploaded'],
] as const

let charges: number[]
let connection: 'good' | 'dead'
let isLost: boolean

const stateNow = () => {
  const ageMs = Date.now() - (charges.at(-1) ?? 0)
  return steps.find(([untilS]) => ageMs < untilS * 1000)?.[1] ?? 'OnDemandEnabled'
}

beforeEach(() => {
  vi.useFakeTimers()
  charges = []
  connection = 'good'
  vi.stubGlobal('fetch', async (_: URL, { method }: RequestInit) => {
    if (connection === 'dead') throw new TypeError('Failed to fetch')
    if (method === 'POST') {
      connection = 'dead'
      if (!isLost) charges.push(Date.now())
      throw new TypeError('Failed to fetch')
    }
    const deviceState = { onDemandState: stateNow(), onDemandError: 'None' }
    return new Response(JSON.stringify([{ physicalDeviceIdentifiers: camera.id, deviceState }]))
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each([
  [5, 'taken', ['Video from Creek has arrived.']],
  [30, 'taken', ['No answer came. Creek may still send it.', 'Video from Creek has arrived.']],
  [90, 'taken', ['No answer came. Creek may still send it.', 'Video from Creek has arrived.']],
  [1, 'lost', ['Creek didn’t get your request. Try again.']],
  [90, 'lost', ['No answer came. Creek may still send it.']],
] as const)(
  'after %s seconds without a connection, shows the result of a request that was %s',
  async (deadS, fate, messages) => {
    isLost = fate === 'lost'
    const devices = createLocalCamerasUseCaseForTests()
    devices.cameras.setCached([camera])
    const state = new BehaviorSubject<AppLifeCycleState>('resumed')
    const cloud = new CloudProvider([], [], undefined, { state })
    const requests = new OnDemandUseCase({
      cloud,
      devices,
      lifeCycle: { state },
      connectivity: { hasNetwork: true },
      loadPurchases: async () => ({
        pay: vi.fn(),
      }),
    } as never)
    const showMessage = vi.fn()
    const refreshItem = async (id: string) => {
      devices.cameras.change(id, () => ({ imagePaths: [charges.length > 0 ? 'new' : 'old'], isVideoContent: true }))
    }
    const bloc = new PhotoOrVideoRequestBloc({
      requests,
      devices,
      cameras: { refreshItem },
      statusEvents: { request: { reload: vi.fn() } },
      gallery: { outdate: vi.fn() },
      feedback: { showMessage, clearMessage: vi.fn() },
      preferences: createInMemoryPreferenceStore(),
      automaticPurchases: { isAllowedFor: async () => false },
    } as never)
    requests.watch()
    void bloc.request(camera, 'video')
    await vi.advanceTimersByTimeAsync(deadS * 1000)
    connection = 'good'
    await vi.advanceTimersByTimeAsync(120_000)
    expect(showMessage.mock.calls.map(([text]) => text)).toEqual(messages)
    expect([charges.length, devices.cameras.find(camera.id)?.onDemandState]).toEqual([
      isLost ? 0 : 1,
      'onDemandEnabled',
    ])
    for (const each of [bloc, requests, devices]) each.dispose()
  },
)
