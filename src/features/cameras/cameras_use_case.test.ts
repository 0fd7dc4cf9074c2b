/*
 * Runs the real CamerasUseCase and DeviceStatusesUseCase against a fake cloud and a fake phone
 * store, both plain objects over the variables below. A test sets `answers` and `kept`, calls the
 * use case, then checks the result, the requests in `asked` and what `kept` has become. The list
 * is stored without the caller waiting for it, so list tests that look at `kept` await `settled`
 * first.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Operation } from '../../cloud/operation'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { CamerasUseCase } from './cameras_use_case'
import { DeviceStatusesUseCase } from './device_statuses_use_case'

/** What each path answers: JSON as the cloud writes it, or a failure. */
let answers: Record<string, unknown>
let asked: { path: string; query: unknown }[]
let kept: AppCameraModel[]

const cloud = {
  async send(operation: Operation<unknown>) {
    // Noted before the answer is looked up, so refused requests count as asked too.
    asked.push({ path: operation.path, query: operation.query })
    const answer = answers[operation.path]
    if (answer instanceof AppFailure) throw answer
    // The operation's own parser runs, so answers must look like the cloud's raw JSON. A path
    // without an entry hands it undefined.
    return operation.answer?.parse(answer)
  },
}
const local = {
  getCameras: async () => kept,
  getCamera: async (id: string) => kept.find(camera => camera.id === id),
  cacheCameras: async (cameras: AppCameraModel[]) => {
    kept = cameras
  },
  // Changes only a device that is already kept; an unknown id is ignored, as in `cacheCamera`.
  cacheOnboardingDate: async (id: string, onboardingDate: string) => {
    kept = kept.map(each => (each.id === id ? { ...each, onboardingDate } : each))
  },
  cacheCamera: async (camera: AppCameraModel) => {
    kept = kept.map(each => (each.id === camera.id ? camera : each))
  },
}
/**
 * The fakes have just the methods these tests need, hence the casts. This status store accepts
 * everything and remembers nothing.
 */
const statuses = new DeviceStatusesUseCase(cloud as never, { putAll: async () => true } as never)
/**
 * One instance serves all tests; only the variables above are reset between them.
 */
const cameras = new CamerasUseCase(cloud as never, local as never, statuses, new Gatekeeper())

const device = (deviceId: number, more = {}) => ({
  deviceId,
  physicalDeviceIdentifier: `id${deviceId}`,
  name: `Camera ${deviceId}`,
  deviceModel: '503',
  lifecycleState: 'Active',
  simStatus: 'Activated',
  ...more,
})
/**
 * The old name tells a kept device from a fresh one, which `device` calls “Camera 7”.
 */
const cached = (cloudId: number, more = {}) =>
  AppCameraModel.parse({ id: `id${cloudId}`, cloudId, imei: '1', name: 'old name', email: '', ...more })
const refused = new AppFailure('refused', 'on purpose', { status: 500 })
/**
 * Matches any part of the path: '/status' finds both the camera and the feeder statuses, but not
 * '/feeder/state'.
 */
const askedFor = (path: string) => asked.filter(each => each.path.includes(path))
const settled = () => new Promise(resolve => setTimeout(resolve, 5))

const paths = {
  devices: '/api/v2/device-management/devices',
  status: '/api/v4/device-management/devices/status',
  latest: '/api/v3/file-manager/images/latest',
  plans: '/api/v4/subscription-management/camera-subscriptions',
}

// What is still being kept must not reach the next test.
afterEach(() => settled())

beforeEach(() => {
  asked = []
  kept = []
  // Device 8 is detached and must not be listed. Device 9 is the one with feeder answers, and has
  // neither a picture nor a plan.
  answers = {
    [paths.devices]: [device(7), device(8, { lifecycleState: 'Detached' }), device(9, { deviceModel: '527' })],
    [paths.status]: { cameraStatuses: [{ physicalDeviceIdentifier: 'id7', signalStrength: 'Good' }] },
    '/api/v1/feeder/status': [{ deviceId: 9, meterBatteryLevel: 80, feedLevel: 35 }],
    '/api/v1/feeder/state': [{ deviceId: 9, state: 'Feeding', onDemandState: 'Pending' }],
    [paths.latest]: [{ imageGuid: 'g', deviceId: 7, type: 'CameraPhoto', imageUrls: ['http://media/a.jpg'] }],
    [paths.plans]: [{ cameraPlan: { physicalDeviceIdentifier: 'id7', status: 'Active' } }],
  }
})

it('joins what the cloud tells of each device, and asks only for what concerns it', async () => {
  // `toMatchObject` compares the length of arrays too, so this also proves that device 8 is left
  // out.
  expect(await cameras.getCameras()).toMatchObject([
    { id: 'id7', signal: 'good', hasSubscription: true, imagePaths: ['http://media/a.jpg'] },
    {
      id: 'id9',
      feedLevel: 35,
      feederDeviceState: 'feeding',
      onDemandState: 'onDemandPending',
      hasSubscription: false,
    },
  ])
  expect(askedFor('/status').map(each => each.query)).toEqual([
    { 'physicalDeviceIdentifier[]': ['id7', 'id9'] },
    { 'deviceId[]': ['9'] },
  ])
  await settled()
  expect(kept.map(({ id }) => id)).toEqual(['id7', 'id9'])
})

it('lists cameras without their pictures, but keeps those that were there', async () => {
  answers[paths.latest] = refused
  expect((await cameras.getCameras())[0]?.imagePaths).toBeUndefined()
  // Only the second call finds a kept picture. The name still comes from the cloud, so the two
  // sources are joined field by field.
  kept = [cached(7, { imagePaths: ['http://media/yesterday.jpg'] })]
  expect((await cameras.getCameras())[0]).toMatchObject({
    name: 'Camera 7',
    imagePaths: ['http://media/yesterday.jpg'],
  })
})

it('keeps the last status of a device whose status does not come, but not its last state', async () => {
  answers['/api/v1/feeder/status'] = refused
  answers[paths.status] = { cameraStatuses: [] }
  const last = { signal: 'good', lastSyncTimestamp: 1_700_000_000, feederDeviceState: 'connected' }
  // For device 9 the kept 'connected' must lose to the 'feeding' from the cloud, while its signal
  // and feed level, which didn't come, are taken from here.
  kept = [cached(7, last), cached(9, { ...last, feedLevel: 35 })]
  expect(await cameras.getCameras()).toMatchObject([
    { signal: 'good', lastSyncTimestamp: 1_700_000_000 },
    { signal: 'good', feedLevel: 35, feederDeviceState: 'feeding', onDemandState: 'onDemandPending' },
  ])
})

it('fails without the statuses, and leaves what is kept alone', async () => {
  kept = [cached(7)]
  answers[paths.status] = refused
  await expect(cameras.getCameras()).rejects.toBe(refused)
  // Gives a mistaken write the time to show up before `kept` is checked.
  await settled()
  expect(kept[0]?.name).toBe('old name')
})

it('asks for the onboarding dates that are missing; a device that is new among known ones waits', async () => {
  answers[paths.devices] = [device(1), device(2), device(3)]
  answers['/api/v1/device-management/device/2/onboard-date'] = '2024-05-01T10:30:00-05:00'
  // Device 1 has its date, device 2 is known without one, and device 3 isn't kept yet. So only
  // device 2 is asked about.
  kept = [cached(1, { onboardingDate: '2023-01-01T00:00:00+00:00' }), cached(2)]
  await cameras.getCameras()
  await settled()
  expect(askedFor('onboard-date')).toHaveLength(1)
  expect(kept.map(camera => camera.onboardingDate?.slice(0, 4))).toEqual(['2023', '2024', undefined])
})

it('answers one device as the list would show it', async () => {
  kept = [cached(7, { onboardingDate: '2023-01-01T00:00:00+00:00' })]
  answers[paths.devices] = [device(7)]
  const camera = await cameras.getCamera('id7')
  expect(camera).toMatchObject({ name: 'Camera 7', hasSubscription: true, onboardingDate: '2023-01-01T00:00:00+00:00' })
  // Checked without `settled`: unlike the list, a single device has to be stored by the time the
  // answer is there.
  expect(kept).toEqual([camera])
  answers[paths.devices] = [device(7, { lifecycleState: 'Suspended' })]
  // A device that no longer belongs in the list gives undefined, which `CamerasBloc.refreshItem`
  // takes as the sign to refresh the whole list.
  expect(await cameras.getCamera('id7')).toBeUndefined()
})
