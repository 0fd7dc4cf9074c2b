/*
 * Tests SettingsBloc together with the real use cases, change queues and IndexedDB storage; only
 * the server, the feedback, the connection and the app's life cycle are simulated. The simulated
 * server keeps its state in module variables, which beforeEach resets and which a test changes to
 * cause refusals, delays or changes from elsewhere. Calling start again drops what was in memory
 * but keeps what was stored, which is how a restart is imitated. Most checks compare what the
 * server received with what the bloc shows.
 */
import { deleteDB } from 'idb'
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiCall } from '../../cloud/api_call'
import { Gatekeeper } from '../../diagnostics/feature_flags/gatekeeper'
import { DeviceDetailsChangeUseCase } from '../../domain/devices/device_details_change_use_case'
import { MulticamUseCase } from '../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import { DeviceChangeQueue } from '../../domain/devices/settings/device_change_queue'
import { DeviceDetailsChangeQueue } from '../../domain/devices/settings/device_details_change_queue'
import { DeviceSettingsDbProvider } from '../../domain/devices/settings/device_settings_db_provider'
import { QueuedDeviceChangesDbProvider } from '../../domain/devices/settings/queued_device_changes_db_provider'
import { SettingsChangeQueue } from '../../domain/devices/settings/settings_change_queue'
import { SettingsUseCase } from '../../domain/devices/settings/settings_use_case'
import type { LocalCamerasUseCase } from '../../domain/devices/stored_on_phone/local_cameras_use_case'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { AppLifeCycleState } from '../../platform/life_cycle'
import { KeyValueStore } from '../../storage/key_value_store'
import { expectNoResourceLeaks } from '../../testing/expect_no_leaks'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { SettingsBloc } from './settings_bloc'

const untilTestEnds = expectNoResourceLeaks()
const camera = AppCameraModel.parse({ id: '300_1', cloudId: 1, imei: '1', model: 300, name: 'GATE', email: '' })
const boxes = new KeyValueStore('test')
/**
 * Stands for both showMessage and showFailure, so its call count covers either kind of feedback.
 */
const messages = vi.fn()
const loadOne = vi.fn(async () => 'found' as const)
const refused = new AppFailure('refused', 'on purpose', { status: 403 })

let serverSettings: Record<string, unknown>
let status: string
let sent: { path: string; body: unknown }[]
/** By HTTP method: a promise that the server awaits before it responds. If it rejects, the requests fail. */
let beforeResponse: Record<string, Promise<unknown> | undefined>
let devices: LocalCamerasUseCase

const cloud = {
  async send({ method, path, body, responseSchema }: ApiCall<unknown>) {
    // Recorded before the wait, so a request that fails afterwards is listed too.
    if (method !== 'GET') sent.push({ path, body })
    const isSettings = path.endsWith('/settings')
    // The response is composed before the wait. A delayed GET therefore returns the settings as
    // they were when it was sent, which makes outdated responses possible.
    const json = isSettings && method === 'GET' ? groups() : path.endsWith('/sync') ? [] : undefined
    await beforeResponse[method]
    // Merged only after the wait, so a PUT that is made to fail leaves the server's settings as
    // they were.
    if (isSettings && method === 'PUT')
      serverSettings = { ...serverSettings, ...(body as { settings: object }).settings }
    return responseSchema?.parse(json)
  },
}
/**
 * Settings travel as a list of pairs under one common status: { dvrMode: true } becomes [{ key:
 * 'dvrMode', value: true }].
 */
const groups = () => ({
  deviceSettings: [
    { status, timestamp: 5, values: Object.entries(serverSettings).map(([key, value]) => ({ key, value })) },
  ],
})
/**
 * Expects that each recorded request has settings in its body; for another kind of request the
 * entry is undefined.
 */
const sentSettings = () => sent.map(({ body }) => (body as { settings: Record<string, unknown> }).settings)

const online = new BehaviorSubject(true)

/** Simulates a start of the app. */
function start(): SettingsUseCase {
  // Replaces the shared variable, which open reads as well. A bloc opened later works with the
  // cameras of the latest start.
  devices = untilTestEnds(createLocalCamerasUseCaseForTests(boxes))
  devices.cameras.setCached([camera])
  return new SettingsUseCase(cloud as never, new DeviceSettingsDbProvider(boxes), devices)
}
/**
 * Without an argument this is also a restart, because the default value calls start before the
 * body reads `devices`. Pass a use case to open the page within a running app.
 */
function open(useCase = start()): SettingsBloc {
  const multicam = new MulticamUseCase(cloud as never, devices, new Gatekeeper())
  const records = new DeviceDetailsChangeUseCase(cloud as never, devices)
  const feedback = { showMessage: messages, showFailure: messages } as never
  const connection = { online, hasNetwork: true }
  const lifeCycle = { state: new BehaviorSubject<AppLifeCycleState>('resumed') }
  const queue = untilTestEnds(
    new DeviceChangeQueue({
      settings: useCase,
      details: records,
      storedChanges: new QueuedDeviceChangesDbProvider(boxes),
      connection,
      feedback,
      lifeCycle,
      userFolder: { isRemembered: true },
    } as never),
  )
  const settingsChanges = new SettingsChangeQueue(queue, useCase)
  const detailsChanges = untilTestEnds(new DeviceDetailsChangeQueue(queue, records))
  return untilTestEnds(
    new SettingsBloc(
      {
        useCase,
        queue,
        settingsChanges,
        detailsChanges,
        multicam,
        devices,
        cameras: { loadOne },
        details: records,
        feedback,
      } as never,
      camera,
    ),
  )
}
/**
 * Returns a promise that rejects. The extra `catch` prevents an "unhandled rejection", because the promise is only
 * awaited later.
 */
function failing(error: AppFailure): Promise<never> {
  const failure = Promise.reject(error)
  failure.catch(() => {})
  return failure
}
const shown = (bloc: SettingsBloc) => bloc.settings.value?.settings

// The database is deleted first, because all tests use the same name and would otherwise find
// settings or unsent changes of the test before.
beforeEach(async () => {
  await deleteDB('test')
  serverSettings = { timeFormat: '12H', dvrMode: true, informationBar: true, onDemandMode: false }
  status = 'Applied'
  sent = []
  beforeResponse = {}
  messages.mockReset()
})
afterEach(() => vi.useRealTimers())

it('sends nothing when the page opens, and sends a change together with the other current settings', async () => {
  const bloc = open()
  await bloc.request.reload()
  expect(sent).toEqual([])
  await bloc.save({ timeFormat: 'clock24h' })
  // The app's 'clock24h' is '24H' for the server. The comparison is exact, so the unchanged
  // settings have to be in the request too.
  expect(sentSettings()).toEqual([{ ...serverSettings, timeFormat: '24H' }])
  // The server has accepted the change, but the page shows it as pending until a reload brings the
  // status 'Applied'.
  expect(bloc.settings.value).toMatchObject({ status: 'pending', onTheWay: ['timeFormat'] })
  await bloc.request.reload()
  expect(bloc.settings.value).toMatchObject({ status: 'applied', onTheWay: [] })
  expect(loadOne).toHaveBeenCalledOnce()
})

it('shows cached settings immediately, also after a restart', async () => {
  const useCase = start()
  await useCase.load(camera)
  expect(shown(open(useCase))).toMatchObject({ timeFormat: 'clock12h' })
  const afterRestart = start()
  // Only storage can supply the value here: this use case is new and nothing is requested from the
  // server. It has to be read before the page opens, since the next line doesn't wait.
  await afterRestart.loadCached(camera.id)
  expect(shown(open(afterRestart))).toMatchObject({ timeFormat: 'clock12h' })
})

it('includes earlier changes in later ones, but requests erasing the storage only once', async () => {
  const bloc = open()
  // The saves start without waiting for each other, so the order of the requests depends on the
  // queue.
  await Promise.all([
    bloc.save({ sdFormatRequired: true }),
    bloc.save({ dvrMode: false }),
    bloc.save({ onDemand: true }),
  ])
  // The simulated server keeps sdFormatRequired after the first request, so its absence from the
  // later ones shows that the app leaves it out. The second change, dvrMode, is repeated in the
  // third request.
  expect(sentSettings().map(({ sdFormatRequired, dvrMode }) => [sdFormatRequired, dvrMode])).toEqual([
    [true, true],
    [undefined, false],
    [undefined, false],
  ])
  expect(devices.cameras.find('300_1')?.onDemandState).toBe('onDemandPending')
})

it('keeps the old value if the server refuses a change, and still saves the next one', async () => {
  const bloc = open()
  await bloc.request.reload()
  beforeResponse.PUT = failing(refused)
  // The caller gets the very same error object, not a wrapped one.
  await expect(bloc.save({ dvrMode: false })).rejects.toBe(refused)
  expect(shown(bloc)?.dvrMode).toBe(true)
  beforeResponse.PUT = undefined
  await bloc.save({ informationBar: false })
  expect(shown(bloc)).toMatchObject({ dvrMode: true, informationBar: false })
})

it('shows a message if a change fails after the page was closed', async () => {
  const bloc = open()
  await bloc.request.reload()
  beforeResponse.PUT = failing(refused)
  // The handler is attached at once, so the rejection is never unhandled although the result is
  // awaited only after the page is closed.
  const renaming = bloc.saveDetails({ name: 'BARN' }).catch(() => 'refused')
  bloc.dispose()
  expect(await renaming).toBe('refused')
  expect(messages).toHaveBeenCalledOnce()
  expect(devices.cameras.find('300_1')?.name).toBe('GATE')
})

it('saves a change that was made just before the page was closed', async () => {
  const bloc = open()
  const saved = bloc.save({ dvrMode: false })
  // Runs in the same turn as save, before the request can have been answered. The match below also
  // requires that exactly one request was sent.
  bloc.dispose()
  await saved
  expect(sentSettings()).toMatchObject([{ dvrMode: false }])
})

it('shows stored settings and unsent changes if the server can’t be reached', async () => {
  const before = open()
  await before.request.reload()
  // Waits until the settings are in the database, because the finished reload alone doesn't show
  // that they have been written. The next open has nothing else to read them from.
  await vi.waitFor(async () => expect(await new DeviceSettingsDbProvider(boxes).find(camera.id)).toBeDefined())
  beforeResponse.GET = failing(new AppFailure('unreachable', 'on purpose'))
  const bloc = open()
  await bloc.request.reload()
  expect([bloc.request.value.status, shown(bloc)?.timeFormat]).toEqual(['failed', 'clock12h'])
  // The save resolves although the server is unreachable; the change is shown and listed as
  // unsent, and no PUT is attempted.
  await bloc.save({ dvrMode: false })
  expect(bloc.settings.value).toMatchObject({ settings: { dvrMode: false }, unsent: ['dvrMode'] })
  expect(sent).toEqual([])

  beforeResponse.GET = undefined
  await bloc.save({ informationBar: false })
  // The stored change goes first in a request of its own, then the new one together with it.
  // Reaching the server also turns the failed request into a ready one.
  expect(sentSettings()).toMatchObject([{ dvrMode: false }, { dvrMode: false, informationBar: false }])
  expect([bloc.request.value.status, bloc.settings.value?.unsent]).toEqual(['ready', []])
})

it('shows the value of another phone if an unsent change is rejected because of it', async () => {
  const bloc = open()
  await bloc.request.reload()
  beforeResponse.GET = failing(new AppFailure('unreachable', 'on purpose'))
  await bloc.save({ uploadFrequency: 'hourly' })
  expect(shown(bloc)).toMatchObject({ uploadFrequency: 'hourly' })

  beforeResponse.GET = undefined
  serverSettings = { ...serverSettings, uploadFrequency: 'oncePerDay' }
  // The value was true before, but a BehaviorSubject also emits an equal value, and this emission
  // makes the queue try the unsent change again.
  online.next(true)
  await vi.waitFor(() => expect(messages).toHaveBeenCalledOnce())
  expect(shown(bloc)).toMatchObject({ uploadFrequency: 'oncePerDay' })
})

it('ignores responses from before a change, and shows which settings the device refused', async () => {
  const bloc = open()
  await bloc.request.reload()
  let respond = () => {}
  // The executor runs immediately, so `respond` is the real function before it is called. The
  // empty function only gives the variable an initial value.
  beforeResponse.GET = new Promise<void>(resolve => {
    respond = resolve
  })
  // This reload starts before the save, so its response still says that dvrMode is true. If it
  // were applied, the switch would jump back.
  const reloaded = bloc.request.reload()
  const saved = bloc.save({ dvrMode: false })
  respond()
  await Promise.all([reloaded, saved])
  expect(shown(bloc)?.dvrMode).toBe(false)

  // Imitates a device that kept its old value. The status applies to the whole group, yet only
  // dvrMode is expected as refused, the setting that was changed to false and is reported as true.
  serverSettings = { ...serverSettings, dvrMode: true }
  status = 'Failed'
  await bloc.request.reload()
  expect(bloc.settings.value).toMatchObject({ refused: ['dvrMode'], settings: { dvrMode: true } })
})

it('shows the current hopper size if the response to an earlier request arrives later', async () => {
  const bloc = open()
  let respond = (_pounds: number) => {}
  const late = new Promise<number>(resolve => {
    respond = resolve
  })
  // Replaced on the prototype, so the instance that the open bloc already holds is affected too.
  const load = vi.spyOn(DeviceDetailsChangeUseCase.prototype, 'loadHopperSize')
  // The first call gets the promise that is still open and the second gets 400 at once, so the
  // answers arrive in reverse order.
  load.mockReturnValueOnce(late).mockResolvedValueOnce(400)
  const outdated = bloc.hopperSize.reload()
  await bloc.hopperSize.reload()
  // The older answer arrives last. Waiting for its reload to finish gives 200 the chance to
  // overwrite 400 before the check.
  respond(200)
  await outdated
  expect(bloc.hopperSize.value).toEqual({ status: 'ready', data: 400 })
  load.mockRestore()
})
