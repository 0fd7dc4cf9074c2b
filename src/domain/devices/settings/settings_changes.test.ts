/*
 * Runs the real SettingsChanges and SettingsUseCase against a small cloud held in memory. `told`
 * is what that cloud knows of the devices, and `fails` decides where the next request breaks off.
 * Each call of `start` plays a phone: those with the same store share what waits, as after a
 * restart, while `otherPhone` shares nothing but the cloud. Tests save or copy, swap `fails` or
 * the phone, and then look at `told`, `puts` and the messages. All of this state is at module
 * level, so it is set back before each test.
 */
import { BehaviorSubject } from 'rxjs'
import { beforeEach, expect, it, vi } from 'vitest'
import type { Operation } from '../../../cloud/operation'
import { AppFailure } from '../../../kernel/failure'
import { KeyValueStore } from '../../../storage/key_value_store'
import { expectNoLeaks } from '../../../testing/expect_no_leaks'
import type { SetDevice } from './settings'
import { SettingsChanges } from './settings_changes'
import { SettingsChangesDbProvider } from './settings_changes_db_provider'
import { SettingsUseCase } from './settings_use_case'

type Json = Readonly<Record<string, unknown>>
interface Sent {
  readonly settings: Json
  readonly timestamp: number
}

const untilTestEnds = expectNoLeaks()
/**
 * The name differs from the id, so the expected message proves that users are told the name:
 * `gate` becomes GATE.
 */
const device = (id: string): SetDevice => ({ id, name: id.toUpperCase(), model: 503, firmware: undefined })
const [gate, barn] = [device('gate'), device('barn')]
const messages = vi.fn()
const boxes = new KeyValueStore()
/**
 * `unreachable` isn't final for SettingsChanges, so a change that fails with it waits, unless it
 * was saved with `canWait` off.
 */
const cut = new AppFailure('unreachable', 'on purpose')
const didNotGoThrough = 'Your last change to GATE didn’t go through. Check the settings.'

/** What the devices are set to. */
let told: Record<string, Json>
/**
 * One time for both devices: a change to the barn also moves the time that the gate's settings are
 * reported with.
 */
let changedAtMs: number
/**
 * Counts attempts, including those that then fail, but no questions.
 */
let puts: number
/** How the next questions and changes end: before the cloud has a change, or when only the answer is missing. */
let fails: { asking?: AppFailure; before?: AppFailure; after?: AppFailure; copyRefusedBy?: string }

const groups = (id: string) => [
  {
    status: 'Applied',
    timestamp: changedAtMs,
    values: Object.entries(told[id] ?? {}).map(([key, value]) => ({ key, value })),
  },
]
function take(sent: Readonly<Record<string, Sent>>): void {
  // Devices that aren't in the request keep what they had.
  for (const [id, { settings, timestamp }] of Object.entries(sent)) {
    // What isn't sent is lost here: no device may depend on the cloud joining the old and the new.
    told[id] = settings
    changedAtMs = timestamp
  }
}
const cloud = {
  async send({ method, path, body, answer }: Operation<unknown>) {
    // The part of the path before `/settings` is a device's id, or `devices` when several are
    // changed at once.
    const [id = ''] = /[^/]+(?=\/settings)/.exec(path) ?? []
    if (method !== 'PUT' && fails.asking) throw fails.asking
    if (method === 'GET') return answer?.parse({ deviceSettings: groups(id) })
    if (method === 'POST') {
      const each = (body as string[]).map(key => ({ physicalDeviceIdentifier: key, deviceSettings: groups(key) }))
      return answer?.parse({ deviceSettings: each })
    }
    // Counted before either failure, so a PUT that never arrives counts as well.
    puts++
    if (fails.before) throw fails.before
    // A change of several devices is already keyed by id. That of a single device is brought into
    // the same shape.
    const sent = id === 'devices' ? (body as Record<string, Sent>) : { [id]: body as Sent }
    // The refusing device is taken out before `take`, so its settings stay as they were while the
    // others change.
    const { [fails.copyRefusedBy ?? '']: refused, ...taken } = sent
    take(taken)
    // By now `told` has the change, so the sender sees a failure although the cloud took it.
    if (fails.after) throw fails.after
    return answer?.parse(refused ? [{ physicalIdentifier: fails.copyRefusedBy }] : [])
  },
}

/**
 * The constructor of SettingsChanges calls `hold` at once, as its subject emits on subscribing, so
 * even tests without records need it.
 */
const noRecords = { hold: () => {} } as never

/** One more phone, or the same one after a restart. */
function start(store = boxes): SettingsChanges {
  const useCase = new SettingsUseCase(
    cloud as never,
    { put: async () => true } as never,
    { cameras: { change: () => {} } } as never,
  )
  const kept = new SettingsChangesDbProvider(store)
  const feedback = { showMessage: messages }
  // The connection is up from the start, so what the store kept is tried right after it is read,
  // before the turn of any save made on this instance.
  return untilTestEnds(new SettingsChanges(useCase, noRecords, kept, new BehaviorSubject(true), feedback))
}
/**
 * Reads as empty and claims to keep what it is given, so this phone never picks up what waits in
 * `boxes`.
 */
const otherPhone = { getAll: async () => [], put: async () => true, delete: async () => {} } as unknown as KeyValueStore
const isSettled = (changes: SettingsChanges) => vi.waitFor(() => expect(changes.waiting.value).toEqual([]))

beforeEach(async () => {
  await boxes.clear()
  messages.mockReset()
  // Both devices start alike except for `falseTrigger`, which is what the copying test relies on.
  const first = { timeFormat: '12H', photoBurst: 5, uploadFrequency: 'instant', falseTrigger: 'off', buckSpot: false }
  told = { gate: first, barn: { ...first, falseTrigger: 'lite' } }
  changedAtMs = 5
  puts = 0
  fails = {}
})

it('leaves what another phone has changed, and what the device has told', async () => {
  const [mine, hers] = [start(), start(otherPhone)]
  await mine.save(gate, { timeFormat: 'clock24h' })
  await hers.save(gate, { uploadFrequency: 'hourly' })
  await mine.copy([gate, barn], { buckSpot: true })
  await hers.save(barn, { photoBurst: 2 })
  expect(told).toEqual({
    gate: { timeFormat: '24H', photoBurst: 5, uploadFrequency: 'hourly', falseTrigger: 'off', buckSpot: true },
    barn: { timeFormat: '12H', photoBurst: 2, uploadFrequency: 'instant', falseTrigger: 'smart', buckSpot: true },
  })
})

it('copies to those that differ, and tells who refused', async () => {
  const changes = start()
  expect(await changes.copy([gate, barn], { falseTrigger: 'off' })).toEqual({ refused: [], isWaiting: false })
  fails = { copyRefusedBy: 'barn' }
  expect(await changes.copy([gate, barn], { falseTrigger: 'smart' })).toEqual({ refused: ['barn'], isWaiting: false })
  puts = 0
  // The gate took `smart` in the copy that the barn refused, so there is nothing left to send.
  await changes.copy([gate], { falseTrigger: 'smart' })
  expect(puts).toBe(0)
})

it('keeps what a bad line holds back until the cloud has it, also over a restart', async () => {
  const before = start()
  fails = { before: cut }
  expect(await before.save(gate, { timeFormat: 'clock24h' })).toMatchObject({ isWaiting: true })
  // This change isn't sent itself: the earlier one for the gate is tried first, fails again, and
  // so holds it back.
  expect(await before.save(gate, { photoBurst: 2 })).toMatchObject({ isWaiting: true })
  // The waiting changes are laid on in order: `timeFormat` is added, then `photoBurst` goes from 5
  // to 2.
  expect(before.layOn(gate, { photoBurst: 5 })).toEqual({
    settings: { timeFormat: 'clock24h', photoBurst: 2 },
    unsent: ['timeFormat', 'photoBurst'],
  })
  before.dispose()

  fails = {}
  await start(otherPhone).save(gate, { uploadFrequency: 'hourly' })
  await isSettledAfterRestart()
  expect(told.gate).toMatchObject({ timeFormat: '24H', photoBurst: 2, uploadFrequency: 'hourly' })
  puts = 0
  await isSettledAfterRestart()
  expect(puts).toBe(0)
})

async function isSettledAfterRestart(): Promise<void> {
  const after = start()
  // `waiting` is empty until the store has been read, so checking it at once would prove nothing.
  // This save takes its turn after the reading and the first retry. The barn already has 12H, so
  // it adds no PUT.
  await after.save(barn, { timeFormat: 'clock12h' })
  await isSettled(after)
}

it('asks before it sends again what may have arrived', async () => {
  const changes = start()
  fails = { after: cut }
  await changes.save(gate, { timeFormat: 'clock24h' })
  fails = {}
  await changes.save(gate, { photoBurst: 2 })
  // One PUT for each change. A third would mean that the first was sent again although the cloud
  // had it.
  expect(puts).toBe(2)
  expect(told.gate).toMatchObject({ timeFormat: '24H', photoBurst: 2 })
})

it('doesn’t undo what may have come after a change, and says that it isn’t there', async () => {
  const before = start()
  // After `unclear`, a reported time of sending stays with the change. After `unreachable` it is
  // cleared, as the cloud surely doesn't have it.
  fails = { before: new AppFailure('unclear', 'on purpose') }
  await before.save(gate, { timeFormat: 'clock24h' })
  fails = { before: cut }
  await before.save(barn, { photoBurst: 2 })
  before.dispose()
  // Replacing the whole object also drops `before`, so here the questions fail, not the PUTs.
  fails = { asking: cut }
  const offline = start()
  await offline.save(barn, { uploadFrequency: 'hourly' })
  offline.dispose()

  fails = {}
  // The cloud now reports a time later than the gate's attempt, so somebody may have changed the
  // setting since.
  changedAtMs = Date.now()
  await isSettledAfterRestart()
  expect(told).toMatchObject({ gate: { timeFormat: '12H' }, barn: { photoBurst: 2, uploadFrequency: 'hourly' } })
  expect(messages).toHaveBeenCalledExactlyOnceWith(didNotGoThrough, { type: 'error' })
  expect(await new SettingsChangesDbProvider(boxes).getAll()).toEqual([])
})

it('doesn’t undo, months later, what somebody else has changed meanwhile', async () => {
  const before = start()
  // What was seen is recorded only for devices whose settings are at hand; otherwise there is
  // nothing to compare with later.
  await before.save(gate, { buckSpot: true })
  fails = { before: cut }
  await before.save(gate, { photoBurst: 2 })
  await before.save(gate, { uploadFrequency: 'hourly' })
  await before.save(gate, { uploadFrequency: 'instant' })
  // With `instant` at hand, the values seen by now are instant, instant, hourly and instant: the
  // start, then one after each waiting change.
  await before.save(gate, { uploadFrequency: 'hourly' })
  before.dispose()

  fails = {}
  await start(otherPhone).save(gate, { photoBurst: 3 })
  await isSettledAfterRestart()
  // The cloud has 3 where the user had seen 5, so their 2 is given up. That counts as settled, so
  // the later changes for the gate still go out.
  expect(told.gate).toMatchObject({ photoBurst: 3, uploadFrequency: 'hourly', buckSpot: true })
  expect(messages).toHaveBeenCalledExactlyOnceWith(didNotGoThrough, { type: 'error' })
})

it('gives up what the cloud refuses, and tells whoever has gone on', async () => {
  const changes = start()
  fails = { before: new AppFailure('refused', 'on purpose') }
  await expect(changes.save(gate, { photoBurst: 2 })).rejects.toBe(fails.before)
  // The caller gets the rejection itself, so a message would tell the user twice.
  expect(messages).not.toHaveBeenCalled()

  fails = { before: cut }
  await changes.save(gate, { photoBurst: 2 })
  fails = { before: new AppFailure('refused', 'on purpose') }
  // The waiting `photoBurst` goes first and is refused, which causes the message. Then
  // `timeFormat` is refused too, but its caller is still there to hear it.
  await expect(changes.save(gate, { timeFormat: 'clock24h' })).rejects.toBe(fails.before)
  expect(messages).toHaveBeenCalledExactlyOnceWith(didNotGoThrough, { type: 'error' })
  expect(changes.waiting.value).toEqual([])
})

it('lets go of who has waited for long, and tells them when it is refused after all', async () => {
  // Just the timers are faked, so `Date.now`, which gives changes their keys, stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let refuse = () => {}
  const changing = new Promise<never>((_, reject) => {
    refuse = () => reject(new AppFailure('refused', 'on purpose'))
  })
  const kept = new SettingsChangesDbProvider(otherPhone)
  const feedback = { showMessage: messages }
  const changes = untilTestEnds(
    new SettingsChanges(
      { change: () => changing, atHand: () => undefined },
      noRecords,
      kept,
      new BehaviorSubject(true),
      feedback,
    ),
  )
  const saved = changes.save(gate, { photoBurst: 2 })
  // As long as `patienceMs`: the save stops waiting for the cloud, while its request goes on.
  await vi.advanceTimersByTimeAsync(8000)
  expect(await saved).toMatchObject({ isWaiting: true })
  expect(changes.layOn(gate, {}).unsent).toEqual(['photoBurst'])
  refuse()
  await isSettled(changes)
  expect(messages).toHaveBeenCalledOnce()
  vi.useRealTimers()
})

it('knows whether the phone keeps what waits', async () => {
  // The rejected `put` is caught and turns `isKept` to false. The change still waits in memory.
  const full = { ...otherPhone, put: () => Promise.reject(new DOMException('full', 'QuotaExceededError')) }
  const changes = start(full as unknown as KeyValueStore)
  fails = { before: cut }
  await changes.save(gate, { photoBurst: 2 })
  expect([changes.isKept.value, changes.waiting.value.length]).toEqual([false, 1])
})

it('never erases a card later than the user meant', async () => {
  const changes = start()
  fails = { before: cut }
  // Formatting is a once-only change, so `canWait` is off by default: it is never stored, and the
  // failure reaches the caller instead of starting a retry.
  await expect(changes.save(gate, { sdFormatRequired: true })).rejects.toBe(cut)
  expect(changes.waiting.value).toEqual([])
  expect(await new SettingsChangesDbProvider(boxes).getAll()).toEqual([])
})
