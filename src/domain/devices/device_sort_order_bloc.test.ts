import { deleteDB } from 'idb'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { KeyValueStore } from '../../storage/key_value_store'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { CamerasGroupUseCase } from './cameras_group_use_case'
import { DeviceSortOrderBloc, moveArrayItemBeforeIndex } from './device_sort_order_bloc'
import type { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

const camera = (id: string, cloudId: number) => AppCameraModel.parse({ id, cloudId, imei: id, name: id, email: '' })
const refusal = new AppFailure('refused', 'on purpose', { status: 500 })

let devices: LocalCamerasUseCase
/** Functions that end the pending requests, the oldest first. */
let pendingRequests: ((failure?: AppFailure) => void)[]
const sent: unknown[] = []
const showMessage = vi.fn()
let bloc: DeviceSortOrderBloc

beforeEach(async () => {
  const boxes = new KeyValueStore('test')
  await deleteDB('test')
  devices = createLocalCamerasUseCaseForTests(boxes)
  await devices.restored
  devices.cameras.setCached([camera('a', 1), camera('b', 2), camera('c', 3), camera('d', 4)])
  devices.groups.setCached([
    { id: 7, name: 'Creek', devices: ['b', 'gone', 'a', 'c'] },
    { id: 8, name: 'Ridge', devices: [] },
  ])
  pendingRequests = []
  sent.length = 0
  showMessage.mockClear()
  const send = ({ body }: { body: unknown }) => {
    sent.push(body)
    return new Promise<void>((resolve, reject) =>
      pendingRequests.push(failure => (failure ? reject(failure) : resolve())),
    )
  }
  const cloud = { send } as never
  const tokens = { getStoredUserId: async () => 5 } as never
  const groups = new CamerasGroupUseCase(cloud, devices)
  bloc = new DeviceSortOrderBloc({
    cloud,
    devices,
    groups,
    tokens,
    analytics: { track() {} },
    feedback: { showMessage, showFailure: showMessage },
  } as never)
})
afterEach(() => devices.dispose())

const order = () => devices.cameras.records.value?.map(({ id }) => id).join('')
const getNextRequest = () => vi.waitFor(() => pendingRequests.shift() ?? Promise.reject())

it.each([
  [0, 3, 'BCAD'],
  [3, 0, 'DABC'],
  [0, 4, 'BCDA'],
  [1, 2, 'ABCD'],
])('moves an item from index %i to before index %i', (from, to, expected) => {
  expect(moveArrayItemBeforeIndex(['A', 'B', 'C', 'D'], from, to).join('')).toBe(expected)
})

it('sends one order at a time, and only the last of those that are waiting', async () => {
  const moves = [bloc.setOrderCameras(0, 2, ''), bloc.setOrderCameras(3, 0, ''), bloc.setOrderCameras(0, 4, '')]
  expect(order()).toBe('bacd')
  for (const _ of [1, 2]) (await getNextRequest())()
  expect(await Promise.all(moves)).toEqual([true, true, true])
  const cloudIds = sent.map(body => (body as { deviceId: number }[]).map(({ deviceId }) => deviceId))
  expect(cloudIds).toEqual([
    [2, 1, 3, 4],
    [2, 1, 3, 4],
  ])
  expect(showMessage).not.toHaveBeenCalled()
})

it('restores the last accepted order and shows an error if a new one is refused', async () => {
  const first = bloc.setOrderCameras(0, 2, '')
  ;(await getNextRequest())()
  await first
  const moves = [bloc.setOrderCameras(0, 4, ''), bloc.setOrderCameras(0, 4, '')]
  ;(await getNextRequest())(refusal)
  expect(await Promise.all(moves)).toEqual([false, false])
  expect(order()).toBe('bacd')
  expect(showMessage).toHaveBeenCalled()
})

it('sorts the devices of a group that the user can see, and keeps the others', async () => {
  const creek = () => devices.groups.find('7')?.devices
  const move = bloc.reorderItemsInGroup(0, 3, { id: 7, name: 'Creek', devices: [] })
  expect(creek()).toEqual(['a', 'c', 'b', 'gone'])
  ;(await getNextRequest())(refusal)
  // After the refusal, the groups are reloaded. Here, that fails, too.
  ;(await getNextRequest())(refusal)
  await move
  expect(sent[0]).toEqual(['a', 'c', 'b'].map((devicePhysicalId, orderId) => ({ devicePhysicalId, orderId })))
  expect(creek()).toEqual(['b', 'gone', 'a', 'c'])
})

it('keeps devices that were added to or removed from a group while its order was being sent', async () => {
  const move = bloc.reorderItemsInGroup(0, 3, { id: 7, name: 'Creek', devices: [] })
  const respond = await getNextRequest()
  devices.groups.change('7', () => ({ devices: ['a', 'b', 'gone', 'd'] }))
  respond()
  expect(await move).toBe(true)
  expect(devices.groups.find('7')?.devices).toEqual(['a', 'b', 'gone', 'd'])
})
