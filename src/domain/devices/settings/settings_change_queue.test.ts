/*
 * Runs the settings queue with the real use case, device queue and database classes against a fake
 * server in memory. Each `start` builds a new instance of the app. Instances that share `boxes`
 * find each other's stored changes, as after a restart or in a second window, whereas `otherPhone`
 * shares nothing but the server. A test sets `failures` before the call that should fail, and then
 * compares `serverSettings`, `putCount` and `messages` with what the queue should have done. These
 * variables are shared by the tests, so `beforeEach` resets them along with the database.
 */
import { deleteDB } from 'idb'
import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import { AppFailure } from '../../../kernel/failure'
import type { AppLifeCycleState } from '../../../platform/life_cycle'
import { KeyValueStore } from '../../../storage/key_value_store'
import { expectNoResourceLeaks } from '../../../testing/expect_no_leaks'
import { DeviceChangeQueue } from './device_change_queue'
import { QueuedDeviceChangesDbProvider } from './queued_device_changes_db_provider'
import type { DeviceToConfigure } from './settings'
import { SettingsChangeQueue } from './settings_change_queue'
import { SettingsUseCase } from './settings_use_case'

type Json = Readonly<Record<string, unknown>>
interface Sent {
  readonly settings: Json
  readonly timestamp: number
}

const untilTestEnds = expectNoResourceLeaks()
/**
 * The upper-case name is what the user reads in messages, hence GATE in `didNotGoThrough`.
 */
const device = (id: string): DeviceToConfigure => ({ id, name: id.toUpperCase(), model: 503, firmware: undefined })
const [gate, barn] = [device('gate'), device('barn')]
const messages = vi.fn()
const boxes = new KeyValueStore('test')
const noConnection = new AppFailure('unreachable', 'on purpose')
const didNotGoThrough = 'Your last change to GATE didn’t go through. Check the settings.'

/** The devices' settings on the server, by device ID. */
let serverSettings: Record<string, Json>
/**
 * One time for all devices: a change to the barn also moves the time that the gate's settings
 * report.
 */
let changedAtMs: number
/**
 * Counts the attempts to change settings, including those that fail.
 */
let putCount: number
/**
 * The errors of the next requests. `asking`: the settings can't be read. `before`: a change doesn't reach the server.
 * `after`: the server applies a change, but its response is lost.
 */
let failures: { asking?: AppFailure; before?: AppFailure; after?: AppFailure; copyRefusedBy?: string }

const groups = (id: string) => [
  {
    status: 'Applied',
    timestamp: changedAtMs,
    values: Object.entries(serverSettings[id] ?? {}).map(([key, value]) => ({ key, value })),
  },
]
function apply(sent: Readonly<Record<string, Sent>>): void {
  for (const [id, { settings, timestamp }] of Object.entries(sent)) {
    // Replace all settings of the device instead of merging old and new ones. This way, the tests fail if the app
    // sends only the changed settings.
    serverSettings[id] = settings
    changedAtMs = timestamp
  }
}
const cloud = {
  async send({ method, path, body, responseSchema }: ApiCall<unknown>) {
    // Takes the path segment before `/settings`. It's a device ID or, for a request that changes
    // several devices, the word `devices`.
    const [id = ''] = /[^/]+(?=\/settings)/.exec(path) ?? []
    // Reading one device uses GET and reading several uses POST, so this fails both.
    if (method !== 'PUT' && failures.asking) throw failures.asking
    if (method === 'GET') return responseSchema?.parse({ deviceSettings: groups(id) })
    if (method === 'POST') {
      const each = (body as string[]).map(key => ({ physicalDeviceIdentifier: key, deviceSettings: groups(key) }))
      return responseSchema?.parse({ deviceSettings: each })
    }
    putCount++
    if (failures.before) throw failures.before
    // Brings both kinds of request into the same form, a record by device ID, so that `apply`
    // needs no special case.
    const sent = id === 'devices' ? (body as Record<string, Sent>) : { [id]: body as Sent }
    // Takes the refusing device out, so that its settings stay as they are while the others are
    // applied. The request as a whole still succeeds, and its response names the device.
    const { [failures.copyRefusedBy ?? '']: refused, ...taken } = sent
    apply(taken)
    // Has to come after `apply`: the server has the change, but the app sees just an error.
    if (failures.after) throw failures.after
    return responseSchema?.parse(refused ? [{ physicalIdentifier: failures.copyRefusedBy }] : [])
  },
}

const connection = { online: new BehaviorSubject(true), hasNetwork: true }
const lifeCycle = { state: new BehaviorSubject<AppLifeCycleState>('resumed') }

type Settings = Pick<SettingsUseCase, 'change' | 'getCached' | 'load'>

function createChangeQueue(settings: Settings, keyValueStore: KeyValueStore, isRemembered = true) {
  const stored = new QueuedDeviceChangesDbProvider(keyValueStore)
  const feedback = { showMessage: messages }
  const deviceQueue = untilTestEnds(
    new DeviceChangeQueue({
      ...{ settings, details: {}, storedChanges: stored, connection, feedback, lifeCycle },
      userFolder: { isRemembered },
    } as never),
  )
  return Object.assign(new SettingsChangeQueue(deviceQueue, settings), { deviceQueue })
}

/** Starts the app on another phone, or on the same one after a restart. */
function start(keyValueStore = boxes, isRemembered = true) {
  const useCase = new SettingsUseCase(
    cloud as never,
    { put: async () => true } as never,
    { cameras: { changeAll: () => {} } } as never,
  )
  return createChangeQueue(useCase, keyValueStore, isRemembered)
}
/**
 * A store that accepts writes but returns nothing, so this phone knows neither its own earlier
 * changes nor those in `boxes`.
 */
const otherPhone = {
  getAll: async () => [],
  get: async () => ({}),
  put: async () => true,
  change: async () => true,
  delete: async () => {},
} as unknown as KeyValueStore
/**
 * An empty queue means that the changes were sent or dropped. Tests must check the server or the
 * messages to tell which.
 */
const isSettled = ({ deviceQueue }: ReturnType<typeof start>) =>
  vi.waitFor(() => expect(deviceQueue.pending.value).toEqual([]))

beforeEach(async () => {
  // Changes that an earlier test left in the queue would otherwise be sent during the next one.
  await deleteDB('test')
  messages.mockReset()
  const first = { timeFormat: '12H', photoBurst: 5, uploadFrequency: 'instant', falseTrigger: 'off', buckSpot: false }
  serverSettings = { gate: first, barn: { ...first, falseTrigger: 'lite' } }
  changedAtMs = 5
  putCount = 0
  failures = {}
})

it('keeps what another phone has changed, and what the device has reported', async () => {
  const [mine, hers] = [start(), start(otherPhone)]
  await mine.save(gate, { timeFormat: 'clock24h' })
  await hers.save(gate, { uploadFrequency: 'hourly' })
  await mine.copy([gate, barn], { buckSpot: true })
  await hers.save(barn, { photoBurst: 2 })
  // Each phone sends complete settings, so it has to include what the other one changed in the
  // meantime. `buckSpot` excludes 'lite', so the barn's `falseTrigger` becomes 'smart', while the
  // gate's 'off' may stay.
  expect(serverSettings).toEqual({
    gate: { timeFormat: '24H', photoBurst: 5, uploadFrequency: 'hourly', falseTrigger: 'off', buckSpot: true },
    barn: { timeFormat: '12H', photoBurst: 2, uploadFrequency: 'instant', falseTrigger: 'smart', buckSpot: true },
  })
})

it('copies only to devices with another value, and returns those that refuse', async () => {
  const changes = start()
  expect(await changes.copy([gate, barn], { falseTrigger: 'off' })).toEqual({ refused: [], isWaiting: false })
  failures = { copyRefusedBy: 'barn' }
  expect(await changes.copy([gate, barn], { falseTrigger: 'smart' })).toEqual({ refused: ['barn'], isWaiting: false })
  putCount = 0
  await changes.copy([gate], { falseTrigger: 'smart' })
  // The gate accepted 'smart' in the previous copy, which only the barn refused, so there is
  // nothing left to send.
  expect(putCount).toBe(0)
})

it('queues a change without a connection until the server has it, also after a restart', async () => {
  const before = start()
  failures = { before: noConnection }
  expect(await before.save(gate, { timeFormat: 'clock24h' })).toMatchObject({ isWaiting: true })
  expect(await before.save(gate, { photoBurst: 2 })).toMatchObject({ isWaiting: true })
  // The queued burst of 2 covers the reported 5, and `unsent` names both changes in the order in
  // which they were saved.
  expect(before.withPendingChanges(gate, { photoBurst: 5 })).toEqual({
    settings: { timeFormat: 'clock24h', photoBurst: 2 },
    unsent: ['timeFormat', 'photoBurst'],
  })
  // Ends the first instance, so that what arrives later was sent from the database by the
  // restarted app.
  before.deviceQueue.dispose()

  failures = {}
  await start(otherPhone).save(gate, { uploadFrequency: 'hourly' })
  await isSettledAfterRestart()
  expect(serverSettings.gate).toMatchObject({ timeFormat: '24H', photoBurst: 2, uploadFrequency: 'hourly' })
  putCount = 0
  await isSettledAfterRestart()
  expect(putCount).toBe(0)
})

/**
 * Stored changes are loaded some time after the start, so `pending` could still be empty when
 * `isSettled` first looks. Saving something first gives the queue work to wait for. The barn
 * already has the 12-hour format, so this save adds no request to `putCount`.
 */
async function isSettledAfterRestart(): Promise<void> {
  const after = start()
  await after.save(barn, { timeFormat: 'clock12h' })
  await isSettled(after)
}

it('checks whether an unconfirmed change was applied before sending it again', async () => {
  const changes = start()
  failures = { after: noConnection }
  await changes.save(gate, { timeFormat: 'clock24h' })
  failures = {}
  await changes.save(gate, { photoBurst: 2 })
  // One request for each save. A third would mean that the first change was sent again, although
  // the server already had it.
  expect(putCount).toBe(2)
  expect(serverSettings.gate).toMatchObject({ timeFormat: '24H', photoBurst: 2 })
})

it('sends an unconfirmed change after restarts, although somebody has changed another setting since', async () => {
  const before = start()
  failures = { before: new AppFailure('unclear', 'on purpose') }
  await before.save(gate, { timeFormat: 'clock24h' })
  failures = { before: noConnection }
  await before.save(barn, { photoBurst: 2 })
  before.deviceQueue.dispose()
  // Now the settings can't even be read, so the next change is queued without knowing the barn's
  // current values.
  failures = { asking: noConnection }
  const offline = start()
  await offline.save(barn, { uploadFrequency: 'hourly' })
  offline.deviceQueue.dispose()

  failures = {}
  // Changes another setting of the same device. This must not count as a conflict with the queued
  // time format.
  await start(otherPhone).save(gate, { photoBurst: 3 })
  await isSettledAfterRestart()
  expect(serverSettings).toMatchObject({
    gate: { timeFormat: '24H', photoBurst: 3 },
    barn: { photoBurst: 2, uploadFrequency: 'hourly' },
  })
  expect(messages).not.toHaveBeenCalled()
  expect(await new QueuedDeviceChangesDbProvider(boxes).getAll()).toEqual([])
})

it('doesn’t overwrite, months later, what somebody else has changed since', async () => {
  const before = start()
  await before.save(gate, { buckSpot: true })
  failures = { before: noConnection }
  await before.save(gate, { photoBurst: 2 })
  await before.save(gate, { uploadFrequency: 'hourly' })
  await before.save(gate, { uploadFrequency: 'instant' })
  // After going back and forth, the queue must end up with 'hourly'. The server still has
  // 'instant', the value from before these changes, so nothing speaks against sending it.
  await before.save(gate, { uploadFrequency: 'hourly' })
  before.deviceQueue.dispose()

  failures = {}
  await start(otherPhone).save(gate, { photoBurst: 3 })
  await isSettledAfterRestart()
  expect(serverSettings.gate).toMatchObject({ photoBurst: 3, uploadFrequency: 'hourly', buckSpot: true })
  // The burst was 5 when the user chose 2, but is 3 now, so that change is dropped with one
  // message. The upload frequency goes through and causes none.
  expect(messages).toHaveBeenCalledExactlyOnceWith(didNotGoThrough, { type: 'error' })
})

it('doesn’t send a change again that another window has sent', async () => {
  const mine = start()
  failures = { before: noConnection }
  await mine.save(gate, { timeFormat: 'clock24h' })
  const otherWindow = start()
  // Waits until the other window has loaded the change, so that both windows hold it in memory.
  await vi.waitFor(() => expect(otherWindow.deviceQueue.pending.value).toHaveLength(1))
  await otherWindow.deviceQueue.flush()
  failures = {}
  await mine.deviceQueue.flush()
  expect(serverSettings.gate).toMatchObject({ timeFormat: '24H' })
  await mine.save(gate, { timeFormat: 'clock12h' })
  // The other window still holds the change to 24 hours. Sending it now would undo the newer
  // 12-hour format.
  await otherWindow.deviceQueue.flush()
  expect(serverSettings.gate).toMatchObject({ timeFormat: '12H' })
  expect(otherWindow.deviceQueue.pending.value).toEqual([])
})

it('sends the newer of two changes last, even if the phone’s clock was set back in between', async () => {
  const before = start()
  failures = { before: noConnection }
  await before.save(gate, { photoBurst: 2 })
  before.deviceQueue.dispose()
  const [change] = await new QueuedDeviceChangesDbProvider(boxes).getAll()
  if (!change) throw new Error('The change isn’t stored')
  await deleteDB('test')
  const daysLater = String(Date.now() + 3 * 86_400_000)
  // Stores the change as if it had been saved while the clock was three days ahead. The next
  // change gets its time from the corrected clock, so ordering by plain clock time would send the
  // burst of 2 last, and it would replace the 3.
  await new QueuedDeviceChangesDbProvider(boxes).put({ ...change, key: daysLater })

  const corrected = start()
  await vi.waitFor(() => expect(corrected.deviceQueue.pending.value).toHaveLength(1))
  await corrected.save(gate, { photoBurst: 3 })
  corrected.deviceQueue.dispose()
  failures = {}
  await isSettledAfterRestart()
  expect(serverSettings.gate).toMatchObject({ photoBurst: 3 })
})

it('drops a refused change, and reports it if the user no longer waits for it', async () => {
  const changes = start()
  failures = { before: new AppFailure('refused', 'on purpose') }
  await expect(changes.save(gate, { photoBurst: 2 })).rejects.toBe(failures.before)
  // The caller of `save` receives the error and can show it, so a message would report it twice.
  expect(messages).not.toHaveBeenCalled()

  failures = { before: noConnection }
  await changes.save(gate, { photoBurst: 2 })
  failures = { before: new AppFailure('refused', 'on purpose') }
  await expect(changes.save(gate, { timeFormat: 'clock24h' })).rejects.toBe(failures.before)
  // Nobody waits for the burst any more, so its refusal needs a message. The time format is
  // reported through the rejected promise instead.
  expect(messages).toHaveBeenCalledExactlyOnceWith(didNotGoThrough, { type: 'error' })
  expect(changes.deviceQueue.pending.value).toEqual([])
})

it('moves a slow request to the background, and reports if it’s refused later', async () => {
  // Replaces just these two functions, so that other asynchronous work goes on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let refuse = () => {}
  const changing = new Promise<never>((_, reject) => {
    refuse = () => reject(new AppFailure('refused', 'on purpose'))
  })
  const settings = { change: () => changing, getCached: () => undefined, load: async () => Promise.reject() }
  const changes = createChangeQueue(settings, otherPhone)
  // Not awaited yet: the promise can't settle before the timers below have been advanced.
  const saved = changes.save(gate, { photoBurst: 2 })
  await vi.advanceTimersByTimeAsync(8000)
  expect(await saved).toMatchObject({ isWaiting: true })
  expect(changes.withPendingChanges(gate, {}).unsent).toEqual(['photoBurst'])
  refuse()
  await isSettled(changes)
  expect(messages).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

it('sends an unsent change at once when the user returns to the app', async () => {
  const changes = start()
  failures = { before: new AppFailure('outage', 'on purpose', { status: 503 }) }
  await changes.save(gate, { photoBurst: 2 })
  expect(changes.deviceQueue.pending.value).toHaveLength(1)
  failures = {}
  // The state is already 'resumed', so the app has to be paused first for its return to be a
  // change.
  lifeCycle.state.next('paused')
  lifeCycle.state.next('resumed')
  await isSettled(changes)
  expect(serverSettings.gate).toMatchObject({ photoBurst: 2 })
})

it('tells whether queued changes are still there after a restart', async () => {
  const full = { ...otherPhone, put: () => Promise.reject(new DOMException('full', 'QuotaExceededError')) }
  failures = { before: noConnection }
  // The first store has no space left. The second one works, but the user's data isn't to be
  // remembered. In both cases the change waits in memory and is marked as not stored.
  for (const changes of [start(full as unknown as KeyValueStore), start(boxes, false)]) {
    await changes.save(gate, { photoBurst: 2 })
    expect([changes.deviceQueue.isStored.value, changes.deviceQueue.pending.value.length]).toEqual([false, 1])
  }
})

it('never queues the formatting of a card', async () => {
  const changes = start()
  failures = { before: noConnection }
  // The save fails openly instead of returning `isWaiting`. Formatting erases the card, so it must
  // not happen unexpectedly once the connection is back.
  await expect(changes.save(gate, { sdFormatRequired: true })).rejects.toBe(noConnection)
  expect(changes.deviceQueue.pending.value).toEqual([])
  expect(await new QueuedDeviceChangesDbProvider(boxes).getAll()).toEqual([])
})
