/*
 * Tests `CamerasUseCase` together with the real status loading and local device list. Requests go
 * to the `cloud` stub, which logs them in `requests` and answers from `responses` by path, after
 * the operation's own schema has parsed the JSON. The results end up in `devices`, which `shown`
 * reads. `load` resolves as soon as the list is there, while the details follow in the background,
 * so most tests wait for pending promises before they look at them.
 */
import { deleteDB } from 'idb'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { KeyValueStore } from '../../storage/key_value_store'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { CamerasUseCase } from './cameras_use_case'
import { DeviceStatusesUseCase } from './device_statuses_use_case'
import { CamerasDbProvider } from './stored_on_phone/cameras_db_provider'
import type { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/** The response for each path: JSON from the server, an error, a promise of either, or a function of the query. */
let responses: Record<string, unknown>
let requests: { path: string; query: unknown }[]
let devices: LocalCamerasUseCase
let cameras: CamerasUseCase
const boxes = new KeyValueStore('test')

const cloud = {
  async send(operation: ApiCall<unknown>) {
    // Logged before the answer is looked up, so failed requests count as well.
    requests.push({ path: operation.path, query: operation.query })
    const response = responses[operation.path]
    // Promises are awaited, which lets a test hold a response back. The result of a function isn't
    // awaited, so a function has to return its answer directly.
    return respond(operation, typeof response === 'function' ? response(operation.query) : await response)
  },
}

function respond(operation: ApiCall<unknown>, response: unknown): unknown {
  // Failures are entries in `responses` like any other, and become a rejection only here. A path
  // without an entry passes undefined to the schema.
  if (response instanceof AppFailure) throw response
  return operation.responseSchema?.parse(response)
}

/**
 * An active device by default. Number 7 gets the physical identifier `id7`, which is also the ID
 * of its record in the app.
 */
const device = (deviceId: number, more = {}) => ({
  deviceId,
  physicalDeviceIdentifier: `id${deviceId}`,
  name: `Camera ${deviceId}`,
  deviceModel: '503',
  lifecycleState: 'Active',
  simStatus: 'Activated',
  ...more,
})
const refused = new AppFailure('refused', 'on purpose', { status: 500 })
/**
 * Matches part of a path. `/status` therefore finds the general status requests as well as those
 * for feeders.
 */
const requestsTo = (path: string) => requests.filter(each => each.path.includes(path))
const shown = () => devices.cameras.records.value

/**
 * Begins a test with these devices in the cache, each given by its number and extra fields. The
 * name “old name” reveals whether a record still comes from the cache or was updated from the
 * server. A test may call this again to replace the empty list from `beforeEach`.
 */
function start(...cached: [number, object][]): void {
  const records = cached.map(([cloudId, more]) =>
    AppCameraModel.parse({ id: `id${cloudId}`, cloudId, imei: '1', name: 'old name', email: '', ...more }),
  )
  devices = createLocalCamerasUseCaseForTests(boxes)
  devices.cameras.setCached(records)
  const statuses = new DeviceStatusesUseCase(cloud as never, { putAll: async () => true } as never)
  cameras = new CamerasUseCase({ cloud, devices, statuses, gatekeeper: new Gatekeeper() } as never)
}

const paths = {
  devices: '/api/v2/device-management/devices',
  status: '/api/v4/device-management/devices/status',
  latest: '/api/v3/file-manager/images/latest',
  plans: '/api/v4/subscription-management/camera-subscriptions',
}

afterEach(async () => {
  vi.useRealTimers()
  // Details may still be arriving when a test ends, so they are awaited before their list is
  // disposed.
  await waitForPendingPromises()
  devices.dispose()
})

beforeEach(async () => {
  await deleteDB('test')
  requests = []
  // Device 8 is detached, so the list leaves it out. Device 9 is a model for which the feeder
  // details are requested too. Status, image and plan are given only for device 7, so that device
  // 9 shows what happens if an answer doesn't mention a device.
  responses = {
    [paths.devices]: [device(7), device(8, { lifecycleState: 'Detached' }), device(9, { deviceModel: '527' })],
    [paths.status]: { cameraStatuses: [{ physicalDeviceIdentifier: 'id7', signalStrength: 'Good' }] },
    '/api/v1/feeder/status': [{ deviceId: 9, meterBatteryLevel: 80, feedLevel: 35 }],
    '/api/v1/feeder/state': [{ deviceId: 9, state: 'Feeding', onDemandState: 'Pending' }],
    [paths.latest]: [{ imageGuid: 'g', deviceId: 7, type: 'CameraPhoto', imageUrls: ['http://media/a.jpg'] }],
    [paths.plans]: [{ cameraPlan: { physicalDeviceIdentifier: 'id7', status: 'Active' } }],
  }
  start()
})

it('shows the devices at once, and adds the details as they arrive', async () => {
  // Keeps the plans open while the other details arrive, to show that one slow request doesn't
  // delay the rest.
  let resolvePlans = (_: unknown) => {}
  const plans = responses[paths.plans]
  responses[paths.plans] = new Promise(resolve => (resolvePlans = resolve))
  await cameras.load()
  expect(shown()?.map(({ name, statusIs }) => [name, statusIs])).toEqual([
    ['Camera 7', 'awaited'],
    ['Camera 9', 'awaited'],
  ])
  await waitForPendingPromises()
  // Device 9 isn't in the answer about images, so it gets an empty list: it's known to have none.
  expect(shown()).toMatchObject([
    { id: 'id7', signal: 'good', statusIs: 'known', isPlanKnown: false, imagePaths: ['http://media/a.jpg'] },
    { id: 'id9', feedLevel: 35, feederDeviceState: 'feeding', onDemandState: 'onDemandPending', imagePaths: [] },
  ])
  expect(requestsTo('/status').map(each => each.query)).toEqual([
    { 'physicalDeviceIdentifier[]': ['id7', 'id9'] },
    { 'deviceId[]': ['9'] },
  ])
  resolvePlans(plans)
  await waitForPendingPromises()
  // Both plans are known now. The answer doesn't mention device 9, which means that it has no
  // subscription.
  expect(shown()?.map(({ isPlanKnown, hasSubscription }) => [isPlanKnown, hasSubscription])).toEqual([
    [true, true],
    [true, false],
  ])
})

it('asks for the details of many devices in several requests, since long URLs are rejected', async () => {
  const ids = Array.from({ length: 250 }, (_, at) => at + 1)
  responses[paths.devices] = ids.map(id => device(id))
  // Answers only for the devices in the query. All 250 can have a signal only if the results of
  // every request are merged.
  responses[paths.status] = (query: { 'physicalDeviceIdentifier[]': readonly string[] }) => ({
    cameraStatuses: query['physicalDeviceIdentifier[]'].map(id => ({
      physicalDeviceIdentifier: id,
      signalStrength: 'Good',
    })),
  })
  responses[paths.plans] = (query: { 'physicalDeviceIdentifiers[]': readonly string[] }) =>
    query['physicalDeviceIdentifiers[]'].map(id => ({
      cameraPlan: { physicalDeviceIdentifier: id, status: 'Active' },
    }))
  await cameras.load()
  await waitForPendingPromises()
  expect(shown()?.filter(({ signal, hasSubscription }) => signal === 'good' && hasSubscription)).toHaveLength(250)
  // Counts the IDs in each request. None of these devices is a feeder, so no feeder requests are
  // among them.
  const counts = requestsTo('/status').map(({ query }) => Object.values(query as object).flat().length)
  expect(counts).toEqual([100, 100, 50])
})

it('keeps previous details if a request fails, and marks those it never had as unknown', async () => {
  // The feeder state isn't in this list, so device 9 still gets `feeding` although its other
  // details fail.
  const failing = [paths.latest, paths.status, paths.plans, '/api/v1/feeder/status']
  for (const path of failing) responses[path] = refused
  const last = {
    statusIs: 'known',
    signal: 'good',
    lastSyncTimestamp: 1_700_000_000,
    imagePaths: ['http://media/b.jpg'],
  }
  // The status of camera 6 is from before its first sync.
  responses[paths.devices] = [device(7), device(9, { deviceModel: '527' }), device(6)]
  // Device 7 has complete details to keep, and device 9 isn't cached at all. Device 6 is marked as
  // known but holds no data, so it has to end up as `missing`.
  start([7, { ...last, isPlanKnown: true, hasSubscription: true }], [6, { statusIs: 'known' }])
  await cameras.load()
  await waitForPendingPromises()
  expect(shown()).toMatchObject([
    { name: 'Camera 7', ...last, isPlanKnown: true, hasSubscription: true },
    { name: 'Camera 9', statusIs: 'missing', isPlanKnown: false, feederDeviceState: 'feeding' },
    { name: 'Camera 6', statusIs: 'missing' },
  ])
  // Undefined means that the images were never loaded, unlike the empty list for a device without
  // images.
  expect(shown()?.[1]?.imagePaths).toBeUndefined()
})

// A timeout or an outage counts as lost details. After a refusal the state is `complete`, although
// the plans are missing then too.
it.each([
  ['lost', 'after a timeout', new AppFailure('timedOut', 'on purpose')],
  ['lost', 'during an outage of the server', new AppFailure('outage', 'on purpose', { status: 500 })],
  ['complete', 'after a refusal', new AppFailure('refused', 'on purpose', { status: 400 })],
])('says that details are %s %s', async (state, _, failure) => {
  const { [paths.plans]: plans } = responses
  responses[paths.plans] = failure
  await cameras.load()
  await cameras.detailsLoaded
  expect(cameras.lastDetails.value).toBe(state)
  const { [paths.devices]: devices } = responses
  responses[paths.devices] = refused
  await expect(cameras.load()).rejects.toBe(refused)
  // A failed request for the list itself leaves the state of the last details as it was.
  expect(cameras.lastDetails.value).toBe(state)
  responses[paths.devices] = devices
  responses[paths.plans] = plans
  await cameras.load()
  // `load` has resolved, but the details are still on their way. `detailsLoaded` resolves when
  // they have ended.
  expect(cameras.lastDetails.value).toBe('loading')
  await cameras.detailsLoaded
  expect(cameras.lastDetails.value).toBe('complete')
})

it('stores for each device when its status was received, to the hour', async () => {
  // Only the date is simulated. Real timers must go on, since the waiting and the database may
  // depend on them.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-01T10:20:00Z') })
  // Does the work at the given time of day, and returns each device's `statusToldAt` as hours and
  // minutes. A device without one would show 00:00.
  const load = async (time: string, work: () => Promise<unknown>) => {
    vi.setSystemTime(`2026-06-01T${time}Z`)
    await work()
    await waitForPendingPromises()
    return shown()?.map(({ statusToldAt = 0 }) => new Date(statusToldAt).toISOString().slice(11, 16))
  }
  const loadAll = () => cameras.load()
  // The time is rounded up to the full hour: 10:20 is stored as 11:00.
  expect(await load('10:20', loadAll)).toEqual(['11:00', '11:00'])
  const records = shown()
  await load('10:40', loadAll)
  // 10:40 is rounded to 11:00 as well, so nothing in the records differs and the same objects stay
  // in the list.
  expect(shown()?.every((record, index) => record === records?.[index])).toBe(true)
  // Only device 7 was loaded at 15:20, so device 9 keeps its earlier time.
  expect(await load('15:20', () => cameras.loadOne('id7'))).toEqual(['16:00', '11:00'])
  responses[paths.status] = refused
  // The general status fails, so device 7 keeps 16:00. The feeder status still arrives for device
  // 9, whose 18:20 becomes 19:00.
  expect(await load('18:20', loadAll)).toEqual(['16:00', '19:00'])
})

it('keeps the list if the devices can’t be loaded', async () => {
  start([7, {}])
  responses[paths.devices] = refused
  await expect(cameras.load()).rejects.toBe(refused)
  expect(shown()?.map(({ name }) => name)).toEqual(['old name'])
})

it('caches the devices for the next start, including later changes', async () => {
  await cameras.load()
  devices.cameras.change('id7', () => ({ name: 'Creek' }))
  // The change reaches the database some time after `change` returns, so this polls. A new
  // provider reads what is really stored, not what `devices` has in memory.
  await vi.waitFor(async () => expect((await new CamerasDbProvider(boxes).getAll())[0]?.name).toBe('Creek'))
  // A second local list on the same database stands for the next start of the app. `afterEach`
  // doesn't know it, so the test disposes it.
  const next = createLocalCamerasUseCaseForTests(boxes)
  await next.restored
  expect(next.cameras.records.value).toMatchObject([{ name: 'Creek', signal: 'good' }, { name: 'Camera 9' }])
  next.dispose()
})

it('loads the date of a device’s setup only on demand, and only once', async () => {
  responses[paths.devices] = [device(2)]
  responses['/api/v1/device-management/device/2/onboard-date'] = '2024-05-01T10:30:00-05:00'
  await cameras.load()
  await waitForPendingPromises()
  expect(requestsTo('onboard-date')).toHaveLength(0)
  for (let times = 0; times < 2; times++) {
    // Reads the record again in each round, as a page would that is opened twice.
    const [camera] = shown() ?? []
    expect(camera && (await cameras.loadOnboardingDate(camera))?.slice(0, 4)).toBe('2024')
  }
  expect(requestsTo('onboard-date')).toHaveLength(1)
})

it('loads a single device with its details, appends a new one, and removes one that is gone', async () => {
  // Device 5 is cached but missing from the server's answer. Loading a single device must not
  // remove it, since the answer is only about device 7.
  start([5, {}])
  responses[paths.devices] = [device(7)]
  expect(await cameras.loadOne('id7')).toBe('found')
  expect(shown()).toMatchObject([{ name: 'old name' }, { name: 'Camera 7', signal: 'good', hasSubscription: true }])
  // A suspended device counts as gone, just as the list leaves it out.
  responses[paths.devices] = [device(7, { lifecycleState: 'Suspended' })]
  expect(await cameras.loadOne('id7')).toBe('gone')
  expect(shown()).toHaveLength(1)
})

it('finds a suspended device, which the list leaves out, with the firmware on which its settings depend', async () => {
  responses[paths.devices] = [device(7, { lifecycleState: 'Suspended' })]
  responses[paths.status] = { cameraStatuses: [{ physicalDeviceIdentifier: 'id7', firmwareVersion: '2.1' }] }
  await cameras.load()
  expect(await cameras.find('id7')).toMatchObject({ name: 'Camera 7', firmware: '2.1' })
  // `find` returns the device without adding it to the list.
  expect(shown()).toEqual([])
  responses[paths.status] = new AppFailure('timedOut', 'on purpose')
  // A device without its firmware would be misleading here, so a failed status makes `find`
  // reject.
  await expect(cameras.find('id7')).rejects.toThrow('on purpose')
})

it('adds the details of a single device to a newer list that was loaded meanwhile', async () => {
  let resolveStatus = (_: unknown) => {}
  const status = responses[paths.status]
  // Stops `loadOne` after it has received the device as “Camera 7”, and before its details arrive.
  responses[paths.status] = new Promise(resolve => (resolveStatus = resolve))
  const loading = cameras.loadOne('id7')
  await waitForPendingPromises()
  responses[paths.devices] = [device(7, { name: 'Creek' })]
  await cameras.loadRecords()
  resolveStatus(status)
  await loading
  // The details are merged into the current record. Writing back the whole device from the earlier
  // response would undo the new name.
  expect(shown()).toMatchObject([{ name: 'Creek', signal: 'good' }])
})

it('knows the plans of shared devices only while the user may control them', async () => {
  const shared = (id: number, accessRights: string) => device(id, { isForeign: true, accessRights })
  // Reduces each device to its plan, or to `unknown` as long as the app can't tell.
  const plans = () =>
    shown()?.map(({ isPlanKnown, hasSubscription, subscription }) =>
      isPlanKnown ? [hasSubscription, subscription?.subscriptionStatus] : 'unknown',
    )
  // With this status the subscription is present, but `hasSubscription` is false.
  const paused = { cameraPlan: { physicalDeviceIdentifier: 'id9', status: 'Reactivation' } }
  responses[paths.plans] = [...(responses[paths.plans] as object[]), paused]
  responses[paths.devices] = [shared(7, 'FullRights'), shared(8, 'ViewOnly'), shared(9, 'FullRights')]
  await cameras.load()
  await waitForPendingPromises()
  // Device 8 may only be viewed, so its plan isn't even requested.
  expect(requestsTo('/camera-subscriptions').map(({ query }) => query)).toMatchObject([
    { 'physicalDeviceIdentifiers[]': ['id7', 'id9'] },
  ])
  expect(plans()).toEqual([[true, 'active'], 'unknown', [false, 'reactivation']])
  // Once the user may only view the device, its plan isn't loaded anymore, so its card must not keep the old one.
  responses[paths.devices] = [shared(7, 'FullRights'), shared(8, 'ViewOnly'), shared(9, 'ViewOnly')]
  expect(await cameras.loadRecords()).toBe('same')
  expect(plans()).toEqual([[true, 'active'], 'unknown', 'unknown'])
  responses[paths.devices] = [shared(7, 'FullRights'), shared(8, 'FullRights'), shared(9, 'ViewOnly')]
  // The three devices are the same as before, but device 8 now has full rights, so there is
  // something new to load. Losing rights, as device 9 did above, gives `same`.
  expect(await cameras.loadRecords()).toBe('new')
})
