/*
 * Checks how `CamerasGroupUseCase` copes with lost responses, deletions elsewhere and duplicate
 * groups. The simulated server keeps only `names`, and the use case copies its answers into the
 * real local list in `devices`, where the tests look for the result.
 */
import { deleteDB } from 'idb'
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { AppFailure } from '../../kernel/failure'
import { KeyValueStore } from '../../storage/key_value_store'
import { expectNoResourceLeaks } from '../../testing/expect_no_leaks'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { waitForPendingPromises } from '../../testing/wait_for_pending_promises'
import { CamerasGroupUseCase } from './cameras_group_use_case'
import type { LocalCamerasUseCase } from './stored_on_phone/local_cameras_use_case'

const untilTestEnds = expectNoResourceLeaks()
const boxes = new KeyValueStore('test')
const noConnection = new AppFailure('unreachable', 'on purpose')

/**
 * The group names on a simulated server. The server applies all changes, but the response to the first one is lost.
 */
let names: string[]
let isOffline: boolean
let changes: number
const cloud = {
  async send({ method, path, body, responseSchema }: ApiCall<unknown>) {
    const isDeletion = method === 'DELETE'
    // Deleting or renaming a group on an empty server fails with 404, as if the group were gone.
    if ((isDeletion || method === 'PATCH') && names.length === 0)
      throw new AppFailure('outage', 'on purpose', { status: 404 })
    if (isDeletion || (method === 'POST' && path.endsWith('/group'))) {
      names = isDeletion ? [] : [...names, (body as { groupName: string }).groupName]
      // Runs after `names` has changed. The first creation or deletion counts 1 and loses its
      // response, and every request then fails until the test resets `isOffline`. A later change
      // counts 2 or more and gets through.
      isOffline = ++changes === 1
    }
    if (isOffline) throw noConnection
    // A group's ID is its index in `names`, and the server never reports members.
    return responseSchema?.parse(names.map((groupName, id) => ({ id, groupName, devicePhysicalIds: [] })))
  },
}
let devices: LocalCamerasUseCase
let groups: CamerasGroupUseCase

beforeEach(async () => {
  await deleteDB('test')
  ;[names, isOffline, changes] = [[], false, 0]
  devices = untilTestEnds(createLocalCamerasUseCaseForTests(boxes))
  groups = new CamerasGroupUseCase(cloud as never, devices)
})

it('creates a group only once if the first response is lost', async () => {
  await expect(groups.addToGroupNamed('Creek', 'a')).rejects.toBe(noConnection)
  isOffline = false
  await groups.addToGroupNamed('Creek', 'a')
  expect(names).toEqual(['Creek'])
  // Member a comes from the local change after the request, since the server's list has no
  // devices.
  expect(devices.groups.records.value).toEqual([{ id: 0, name: 'Creek', devices: ['a'] }])
})

it('removes a group that an earlier attempt has already deleted on the server', async () => {
  names = ['Creek']
  await groups.getGroups()
  await expect(groups.deleteGroup(0)).rejects.toBe(noConnection)
  isOffline = false
  await groups.deleteGroup(0)
  expect(devices.groups.records.value).toEqual([])
})

it('removes a group that another phone has deleted, and says so instead of asking to try again', async () => {
  names = ['Creek']
  await groups.getGroups()
  names = []
  const explanation = '“Creek” was deleted on another phone.'
  // The name in the explanation is from the record that `#sendChange` read before it sent the
  // request.
  await expect(groups.renameGroup(0, 'Pond')).rejects.toMatchObject({ explanation })
  expect(devices.groups.records.value).toEqual([])
})

it('removes the duplicate of a new group, even if the response to an older request arrives first', async () => {
  // Makes the creation the second change, so that its response isn't lost.
  changes = 1
  let respond = (_: readonly []) => {}
  // Holds back the response to the first call, which is the one from `request.load()`. Later calls
  // reach the simulated server.
  vi.spyOn(cloud, 'send').mockReturnValueOnce(new Promise(resolve => (respond = resolve)))
  void groups.request.load()
  await groups.createGroup('Creek')
  // The browser has sent the request twice.
  names = ['Creek', 'Creek']
  // This outdated list lacks Creek, so the use case must still remember the created name when the
  // list with two of them arrives.
  respond([])
  await waitForPendingPromises()
  await groups.getGroups()
  expect(devices.groups.records.value).toHaveLength(1)
})
