/*
 * Runs `CamerasBloc` against the real local device list and a simulated server. `open` builds a
 * bloc from stubs, and its `load` stub writes the IDs in `listed` into the same `devices` object
 * that the bloc publishes from. A test therefore sets `listed`, triggers a request, and reads
 * `container`. Before each test, the database is filled with the devices a and b and only then is
 * `devices` created, so that these two are the cached list.
 */
import { deleteDB } from 'idb'
import { Subject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppFailure, type DeviceRefusal } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { KeyValueStore } from '../../storage/key_value_store'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { CamerasBloc } from './cameras_bloc'
import { CamerasDbProvider } from './stored_on_phone/cameras_db_provider'
import type { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

/**
 * The ID doubles as the name, so an expected message such as “a’s status didn’t load” can be
 * traced to its device. Without `more`, the record has no reported status.
 */
const camera = (id: string, more = {}) =>
  AppCameraModel.parse({ id, cloudId: 1, imei: id, name: id, email: '', ...more })
const creek: CameraGroupModel = { id: 4, name: 'Creek', devices: ['a'] }
const down = new AppFailure('unreachable', 'on purpose')

const boxes = new KeyValueStore('test')
let devices: LocalCamerasUseCase
let opened: CamerasBloc[]
/** The device IDs in the server's response, or the error of the request. */
let listed: readonly string[] | AppFailure | Promise<readonly string[]>
/**
 * `startRequest` comes before the wait, as in the real requests, so that the local list knows when
 * the request began. `listed` is read at the call, so a later assignment affects only later
 * requests. An aborted request leaves the list alone.
 */
const load = vi.fn(async (signal?: AbortSignal) => {
  const response = devices.cameras.startRequest()
  const ids = await listed
  if (ids instanceof AppFailure) throw ids
  if (!signal?.aborted) response.replaceAll(ids.map(id => camera(id)))
})
/**
 * Unless a test sets an answer, this resolves to undefined. That isn't `found`, so `refreshItem`
 * falls back to reloading the whole list.
 */
const loadOne = vi.fn()
const loadRecords = vi.fn()
const showMessage = vi.fn()
/**
 * All tests share these subjects. A bloc subscribes in its constructor, so it must be disposed
 * after its test, or it would react to the events of the next one.
 */
const deviceRefusals = new Subject<DeviceRefusal>()
const received = new Subject<void>()
let callFromNativeApp: (id?: string) => void

function open(): CamerasBloc {
  const channel = {
    addHandler: ({ handle }: { handle: (id?: string) => void }) => {
      callFromNativeApp = handle
      return () => {}
    },
  }
  // `whileLoading` hands back the work itself, so `getWithStatus` waits until the refresh has
  // ended. The cast to `never` lets the stubs have only the members that the bloc uses.
  const bloc = new CamerasBloc({
    cloud: { deviceRefusals },
    cameras: { load, loadOne, loadRecords },
    devices,
    feedback: { showMessage, whileLoading: (work: Promise<unknown>) => work },
    channel,
    push: { received },
  } as never)
  opened.push(bloc)
  return bloc
}
/**
 * Undefined as long as no data is published, which differs from an empty list.
 */
const idsOf = (bloc: CamerasBloc) => bloc.container.value.data?.cameras.map(({ id }) => id)

beforeEach(async () => {
  await deleteDB('test')
  await new CamerasDbProvider(boxes).replaceAll([camera('a'), camera('b')])
  devices = createLocalCamerasUseCaseForTests(boxes)
  opened = []
  listed = ['a', 'c']
  // `mockClear` forgets the calls but keeps the implementation. `loadOne` and `loadRecords` aren't
  // cleared here, so tests that count their calls clear them if an earlier test has used them.
  load.mockClear()
  showMessage.mockClear()
})
afterEach(() => {
  for (const each of [...opened, devices]) each.dispose()
})

it('shows the cached devices until the response arrives, and keeps them if the request fails', async () => {
  listed = down
  const bloc = open()
  await bloc.request.load()
  // The cached devices are there although the request fails at once, because `#loadAll` waits for
  // `restored` before it passes the error on.
  expect([bloc.container.value.status, idsOf(bloc)]).toEqual(['failed', ['a', 'b']])
  listed = ['a', 'c']
  await bloc.request.load()
  expect([bloc.container.value.status, idsOf(bloc)]).toEqual(['ready', ['a', 'c']])
})

it('has the user told about each outage once, also if the list was closed when the last one ended', async () => {
  const bloc = open()
  listed = down
  await bloc.request.load()
  bloc.isFailureReported = true
  await bloc.request.load()
  // `#publish` resets the flag at any status other than `failed`, so the second attempt must not
  // publish another status on the way.
  expect(bloc.isFailureReported).toBe(true)
  listed = ['a']
  await bloc.request.load()
  listed = down
  // `load` would reuse the success of a moment ago, which counts as fresh for 60 seconds. Only
  // `reload` is sure to meet the new outage.
  await bloc.request.reload()
  expect(bloc.isFailureReported).toBe(false)
})

it('shows the error in place of the list if nothing is cached', async () => {
  devices.dispose()
  await deleteDB('test')
  devices = createLocalCamerasUseCaseForTests(boxes)
  listed = down
  const bloc = open()
  await bloc.request.load()
  // An empty array of records would still produce a container in `#publish`. `data` is undefined
  // only because the records themselves are.
  expect(bloc.container.value).toEqual({ status: 'failed', error: down, data: undefined })
})

it('shows the devices also before their groups have loaded', async () => {
  const bloc = open()
  await bloc.request.load()
  expect(bloc.container.value.data?.allGroups.map(({ name, devices }) => [name, devices])).toEqual([
    ['All devices', ['a', 'c']],
  ])
  devices.groups.setCached([creek])
  // Creek contains a, so only c is left for the group at the end. Its name changes because the
  // groups are now known.
  expect(bloc.container.value.data?.allGroups.map(({ name }) => name)).toEqual(['Creek', 'Not in a group'])
  bloc.selectGroup(creek)
  expect(bloc.container.value.data?.selectedGroups).toEqual([creek])
})

it('shares a request between callers, reuses a recent result, and starts a new request after a change or notification', async () => {
  const bloc = open()
  await Promise.all([bloc.request.load(), bloc.request.load()])
  await bloc.request.load()
  expect(load).toHaveBeenCalledOnce()
  received.next()
  await bloc.request.load()
  await bloc.request.load()
  expect(load).toHaveBeenCalledTimes(2)
  let respond = (_: readonly string[]) => {}
  listed = new Promise(resolve => (respond = resolve))
  const early = bloc.request.load()
  listed = ['changed']
  await bloc.request.reload()
  respond(['old'])
  await early
  expect(idsOf(bloc)).toEqual(['changed'])
})

it('ignores a response that arrives after it was disposed', async () => {
  let respond = (_: readonly string[]) => {}
  listed = new Promise(resolve => (respond = resolve))
  const bloc = open()
  const refresh = bloc.request.load()
  // Gives the bloc time to publish the cached devices, which are expected at the end.
  await waitForPendingPromises()
  bloc.dispose()
  respond(['late'])
  await refresh
  expect(idsOf(bloc)).toEqual(['a', 'b'])
})

it('reloads the whole list if the device that the native app names is gone', async () => {
  const bloc = open()
  await waitForPendingPromises()
  loadOne.mockResolvedValueOnce('found').mockResolvedValueOnce('gone')
  callFromNativeApp('c')
  await waitForPendingPromises()
  // Device c isn't among the cached a and b, so it counts as new and only the records are
  // reloaded. The second answer, `gone`, leads to the full reload.
  expect(load).not.toHaveBeenCalled()
  // `loadRecords` loads the order of the devices. This is necessary because the response for a single new device
  // doesn't contain its position in the list.
  expect(loadRecords).toHaveBeenCalledOnce()
  callFromNativeApp('c')
  await waitForPendingPromises()
  expect(idsOf(bloc)).toEqual(['a', 'c'])
})

it('reloads the devices once when the server refuses several requests because a device is gone', async () => {
  open()
  loadRecords.mockClear()
  deviceRefusals.next('gone')
  deviceRefusals.next('gone')
  await waitForPendingPromises()
  expect(loadRecords).toHaveBeenCalledOnce()
})

it('loads the missing status of a device before its battery is judged, and says so if that fails', async () => {
  const bloc = open()
  // `change` below needs the record of a in the list, so the cache has to be read first.
  await devices.restored
  loadOne.mockClear()
  loadOne.mockResolvedValueOnce('found')
  expect(await bloc.getWithStatus(camera('a'))).toBeUndefined()
  expect(showMessage).toHaveBeenCalledWith(expect.stringContaining('a’s status didn’t load'), expect.anything())
  loadOne.mockImplementationOnce(async id => {
    devices.cameras.change(id, () => ({ statusIs: 'known', battery: 'unknown' }))
    return 'found'
  })
  expect(await bloc.getWithStatus(camera('a'))).toBeUndefined()
  expect(showMessage).toHaveBeenLastCalledWith(expect.stringContaining('a hasn’t synced yet'), expect.anything())
  // The fallback to the whole list fails too, so the message is about loading, although the status
  // is known from the step before.
  listed = down
  loadOne.mockRejectedValueOnce(down)
  expect(await bloc.getWithStatus(camera('a'))).toBeUndefined()
  expect(showMessage).toHaveBeenLastCalledWith(expect.stringContaining('a’s status didn’t load'), expect.anything())
  loadOne.mockImplementationOnce(async id => {
    devices.cameras.change(id, () => ({ statusIs: 'known', battery: 'level75' }))
    return 'found'
  })
  expect(await bloc.getWithStatus(camera('a'))).toMatchObject({ battery: 'level75' })
  expect(await bloc.getWithStatus(camera('a'))).toMatchObject({ battery: 'level75' })
  // Four calls for five requests of a status: the last one finds `level75` in the list and loads
  // nothing.
  expect(loadOne).toHaveBeenCalledTimes(4)
})
