/*
 * Tests how changes of device details are queued, stored, resent and refused, using the real
 * queues and change use case on top of a fake server. The tests steer that server through the
 * shared variables `serverRecords`, `refusedBy` and `failure`, which are reset before each test.
 * `start` plays the launch of the app: closing one instance and calling `start` again is a
 * restart, in which only the server's records and the storage in `boxes` carry over.
 */
import { deleteDB } from 'idb'
import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import { AppFailure } from '../../../kernel/failure'
import { CameraModel } from '../../../models/camera/camera_model'
import { fromCameraModel } from '../../../models/camera/from_camera_model'
import { KeyValueStore } from '../../../storage/key_value_store'
import { expectNoResourceLeaks } from '../../../testing/expect_no_leaks'
import { createLocalCamerasUseCaseForTests } from '../../../testing/test_local_cameras'
import { DeviceDetailsChangeUseCase } from '../device_details_change_use_case'
import { DeviceChangeQueue } from './device_change_queue'
import { DeviceDetailsChangeQueue } from './device_details_change_queue'
import { QueuedDeviceChangesDbProvider } from './queued_device_changes_db_provider'

interface Action {
  readonly physicalDeviceIdentifier: string
  readonly actionHappenedUnixTime: number
  /**
   * Null stands for a detail that the action leaves as it is.
   */
  readonly syncContent: { readonly name: string | null; readonly timezone: string | null }
}

interface Filter {
  readonly physicalDeviceIdentifier?: readonly string[]
}

const untilTestEnds = expectNoResourceLeaks()
const boxes = new KeyValueStore('test')
const messages = vi.fn()
/**
 * The kind matters: 'unreachable' keeps a change in the queue, whereas 'refused' or 'unexpected'
 * would remove it.
 */
const noConnection = new AppFailure('unreachable', 'on purpose')

/** The device records on the server, by device ID. */
let serverRecords: Record<string, { name: string; timezone: string; hopperSize: number }>
let refusedBy: string | undefined
/**
 * While this is set, all requests fail with it. That is how the tests go offline, as the
 * connection passed to the queue keeps reporting a network.
 */
let failure: AppFailure | undefined
let changeTimes: number[]

const recordOf = (id: string) => ({ deviceId: id === 'gate' ? 1 : 2, physicalDeviceIdentifier: id, deviceModel: '527' })
const cloud = {
  async send({ method, path, body, responseSchema }: ApiCall<unknown>) {
    if (failure) throw failure
    const feeder = Object.entries(serverRecords).find(([id]) =>
      path.includes(`calibration/${recordOf(id).deviceId}`),
    )?.[1]
    // The new size is the last segment of the path, so a path ending in "/300" sets 300.
    if (feeder && method === 'PATCH') feeder.hopperSize = Number(path.split('/').at(-1))
    if (feeder) return responseSchema?.parse(feeder)
    if (method === 'POST') {
      // A POST only looks up records. Without IDs in the filter, it returns all devices.
      const { physicalDeviceIdentifier: ids = Object.keys(serverRecords) } = body as Filter
      const found = ids.filter(id => serverRecords[id])
      // One missing device fails a lookup of several: with the gate deleted, asking for the gate
      // and the barn throws, but asking for the gate alone returns an empty list.
      if (found.length < ids.length && ids.length > 1)
        throw new AppFailure('refused', 'one of them is gone', { code: 'DeviceDoesNotExist' })
      return responseSchema?.parse(found.map(id => ({ ...recordOf(id), ...serverRecords[id] })))
    }
    // The remaining requests carry a list of actions. Those of the refusing device are skipped and
    // the others still take effect, so a request can succeed in part.
    const actions = (body as Action[]).filter(action => action.physicalDeviceIdentifier !== refusedBy)
    for (const { physicalDeviceIdentifier: id, actionHappenedUnixTime, syncContent } of actions) {
      const device = serverRecords[id]
      changeTimes.push(actionHappenedUnixTime)
      if (device) Object.assign(device, Object.fromEntries(Object.entries(syncContent).filter(([, value]) => value)))
    }
    return responseSchema?.parse(refusedBy ? [{ physicalDeviceIdentifier: refusedBy, error: {} }] : [])
  },
}

/** Starts the app with the devices that are currently on the server. */
function start() {
  const devices = untilTestEnds(createLocalCamerasUseCaseForTests(boxes))
  const serverDevices = Object.entries(serverRecords).map(([id, record]) =>
    CameraModel.parse({ ...recordOf(id), ...record }),
  )
  // Puts back the records as they were when `start` ran, even if the server's have changed since.
  const load = () => devices.cameras.startRequest().replaceAll(serverDevices.map(device => fromCameraModel(device)))
  load()
  const records = new DeviceDetailsChangeUseCase(cloud as never, devices)
  const stored = new QueuedDeviceChangesDbProvider(boxes)
  const feedback = { showMessage: messages }
  const queue = untilTestEnds(
    new DeviceChangeQueue({
      settings: {},
      details: records,
      storedChanges: stored,
      connection: { online: new BehaviorSubject(true), hasNetwork: true },
      feedback,
      lifeCycle: { state: new BehaviorSubject('resumed') },
      userFolder: { isRemembered: true },
    } as never),
  )
  const changes = untilTestEnds(new DeviceDetailsChangeQueue(queue, records))
  const device = (id: string) => {
    const found = devices.cameras.find(id)
    if (!found) throw new Error(`No ${id}`)
    return found
  }
  // The queue becomes empty when changes are sent, but also when they are refused, so tests have
  // to check the outcome separately.
  const isSettled = () => vi.waitFor(() => expect(queue.pending.value).toEqual([]))
  const close = () => {
    changes.dispose()
    queue.dispose()
  }
  return { queue, changes, records, device, load, isSettled, close }
}

beforeEach(async () => {
  // Otherwise, changes stored by one test would be restored and sent in the next.
  await deleteDB('test')
  messages.mockReset()
  serverRecords = {
    gate: { name: 'GATE', timezone: 'America/Chicago', hopperSize: 200 },
    barn: { name: 'BARN', timezone: 'America/Chicago', hopperSize: 200 },
  }
  refusedBy = undefined
  failure = undefined
  changeTimes = []
})

it('keeps a change that can’t be sent, shows it everywhere, and sends it after a restart', async () => {
  const before = start()
  await before.records.loadHopperSize(before.device('gate'))
  failure = noConnection
  const madeAtMs = Date.now()
  expect(await before.changes.save(before.device('gate'), { name: 'CREEK' })).toMatchObject({ isWaiting: true })
  await before.changes.save(before.device('gate'), { name: 'RIDGE', timezone: 'America/Denver' })
  await before.changes.save(before.device('gate'), { hopperSize: 300 })
  // Replacing the list brings back the name GATE underneath, so the next check shows that the
  // unsent details still take precedence.
  before.load()
  expect(before.device('gate')).toMatchObject({ name: 'RIDGE', timezone: 'America/Denver' })
  // The three changes are merged from oldest to newest: RIDGE replaces CREEK, and the time zone
  // and hopper size are added.
  expect(before.changes.getUnsent('gate')).toEqual({
    name: 'RIDGE',
    timezone: 'America/Denver',
    hopperSize: 300,
  })
  before.close()

  const offline = start()
  // The server still has GATE here, so RIDGE can only come from storage. It is read
  // asynchronously, hence the wait.
  await vi.waitFor(() => expect(offline.device('gate').name).toBe('RIDGE'))
  offline.close()
  failure = undefined
  const after = start()
  await vi.waitFor(() =>
    expect(serverRecords.gate).toEqual({ name: 'RIDGE', timezone: 'America/Denver', hopperSize: 300 }),
  )
  await after.isSettled()
  expect(after.device('gate').name).toBe('RIDGE')
  // The server gets the time when the user made the change, not the time of the successful
  // attempt.
  expect(changeTimes[0]).toBeLessThan(madeAtMs + 1000)
  // CREEK reaches the server before RIDGE. The second change must not mistake it for somebody
  // else's edit, which is why `copy` adds the user's own pending changes to `seen`.
  expect(messages).not.toHaveBeenCalled()
})

it('doesn’t overwrite what somebody else has changed since, and says so', async () => {
  const before = start()
  failure = noConnection
  await before.changes.save(before.device('gate'), { name: 'CREEK' })
  await before.changes.save(before.device('barn'), { name: 'SHED' })
  // The server has no such device. This change must still leave the queue, or `isSettled` below
  // would fail.
  await before.changes.save({ id: 'sold', name: 'SOLD', model: 527, firmware: undefined }, { name: 'MINE' })
  before.close()
  failure = undefined
  Object.assign(serverRecords.gate ?? {}, { name: 'HERS', timezone: 'America/Denver' })
  // Only the barn's time zone differs from what the user saw, so the queued name SHED doesn't
  // conflict and is saved.
  Object.assign(serverRecords.barn ?? {}, { timezone: 'America/Denver' })
  const after = start()
  await vi.waitFor(() => expect(messages).toHaveBeenCalledOnce())
  await after.isSettled()
  expect(serverRecords).toMatchObject({ gate: { name: 'HERS' }, barn: { name: 'SHED', timezone: 'America/Denver' } })
  expect(after.device('gate').name).toBe('HERS')
  // The message uses the name that was queued with the change, GATE, rather than the current name
  // HERS.
  expect(messages).toHaveBeenCalledWith(expect.stringContaining('GATE'), { type: 'error' })
})

it('changes the other devices if one of them is gone by now', async () => {
  const { queue, changes, device, isSettled } = start()
  failure = noConnection
  // Both devices share one queued change, so the missing gate could hold back the barn as well.
  await changes.copy([device('gate'), device('barn')], { timezone: 'America/Denver' })
  failure = undefined
  delete serverRecords.gate
  await queue.flush()
  await isSettled()
  expect(serverRecords).toMatchObject({ barn: { timezone: 'America/Denver' } })
  expect(messages).not.toHaveBeenCalled()
})

it('shows what somebody else has changed if that’s why a change is rejected', async () => {
  const { queue, changes, device, isSettled } = start()
  failure = noConnection
  await changes.save(device('gate'), { name: 'CREEK' })
  failure = undefined
  Object.assign(serverRecords.gate ?? {}, { name: 'HERS' })
  await queue.flush()
  await isSettled()
  // There is no restart and no `load` here, so the list can only learn of HERS while the change is
  // being rejected.
  expect(device('gate').name).toBe('HERS')
})

it('returns the devices whose changes were refused', async () => {
  const { queue, changes, device } = start()
  refusedBy = 'barn'
  const both = [device('gate'), device('barn')]
  expect(await changes.copy(both, { timezone: 'America/Denver' })).toEqual({
    refused: ['barn'],
    isWaiting: false,
  })
  expect([device('gate').timezone, device('barn').timezone]).toEqual(['America/Denver', 'America/Chicago'])
  // With a single device, `save` turns a refusal into a rejection, whereas `copy` resolves and
  // lists the ID.
  await expect(changes.save(device('barn'), { name: 'SHED' })).rejects.toMatchObject({ kind: 'refused' })
  // A refusal is final, so nothing stays behind to be retried.
  expect(queue.pending.value).toEqual([])
})
