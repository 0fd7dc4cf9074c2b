import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Operation } from '../../cloud/operation'
import { Gatekeeper } from '../../diagnostics/gatekeeper'
import { DeviceRecordUseCase } from '../../domain/devices/device_record_use_case'
import type { LocalCamerasUseCase } from '../../domain/devices/local_cameras_use_case'
import { DeviceSettingsDbProvider } from '../../domain/devices/settings/device_settings_db_provider'
import { MulticamUseCase } from '../../domain/devices/settings/multicam_use_case'
import { SettingsChanges } from '../../domain/devices/settings/settings_changes'
import { SettingsChangesDbProvider } from '../../domain/devices/settings/settings_changes_db_provider'
import { SettingsUseCase } from '../../domain/devices/settings/settings_use_case'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { KeyValueStore } from '../../storage/key_value_store'
import { expectNoLeaks } from '../../testing/expect_no_leaks'
import { localCamerasIn } from '../../testing/local_cameras_in'
import { SettingsBloc } from './settings_bloc'

const untilTestEnds = expectNoLeaks()
const camera = AppCameraModel.parse({ id: '300_1', cloudId: 1, imei: '1', model: 300, name: 'GATE', email: '' })
const boxes = new KeyValueStore()
const messages = vi.fn()
const loadOne = vi.fn(async () => 'found' as const)
const refused = new AppFailure('refused', 'on purpose', { status: 403 })

/** What the device is set to, as the cloud has it. */
let told: Record<string, unknown>
let status: string
let sent: { path: string; body: unknown }[]
/** What the next requests of a method meet before they are answered. */
let meets: Record<string, Promise<unknown> | undefined>
let local: LocalCamerasUseCase

const cloud = {
  async send({ method, path, body, answer }: Operation<unknown>) {
    if (method !== 'GET') sent.push({ path, body })
    const isSettings = path.endsWith('/settings')
    const json = isSettings && method === 'GET' ? groups() : path.endsWith('/sync') ? [] : undefined
    await meets[method]
    if (isSettings && method === 'PUT') told = { ...told, ...(body as { settings: object }).settings }
    return answer?.parse(json)
  },
}
const groups = () => ({
  deviceSettings: [{ status, timestamp: 5, values: Object.entries(told).map(([key, value]) => ({ key, value })) }],
})
const sentSettings = () => sent.map(({ body }) => (body as { settings: Record<string, unknown> }).settings)

/** As after a start of the app. */
function start(): SettingsUseCase {
  local = untilTestEnds(localCamerasIn(boxes))
  local.cameras.restore([camera])
  return new SettingsUseCase(cloud as never, new DeviceSettingsDbProvider(boxes), local)
}
function open(useCase = start()): SettingsBloc {
  const multicam = new MulticamUseCase(cloud as never, local, new Gatekeeper())
  const records = new DeviceRecordUseCase(cloud as never, local)
  const feedback = { showMessage: messages, showFailure: messages } as never
  const isUp = new BehaviorSubject(true)
  const changes = untilTestEnds(
    new SettingsChanges(useCase, records, new SettingsChangesDbProvider(boxes), isUp, feedback),
  )
  return untilTestEnds(new SettingsBloc(camera, useCase, changes, multicam, local, { loadOne }, records, feedback))
}
/** Other requests go first. */
function failing(error: AppFailure): Promise<never> {
  const failure = Promise.reject(error)
  failure.catch(() => {})
  return failure
}
const shown = (bloc: SettingsBloc) => bloc.settings.value.data?.settings

beforeEach(async () => {
  await boxes.clear()
  told = { timeFormat: '12H', dvrMode: true, informationBar: true, onDemandMode: false }
  status = 'Applied'
  sent = []
  meets = {}
  messages.mockReset()
})
afterEach(() => vi.useRealTimers())

it('sends nothing for looking, and for a change what the device has told with it', async () => {
  const bloc = open()
  await bloc.reload()
  expect(sent).toEqual([])
  await bloc.save({ timeFormat: 'clock24h' })
  expect(sentSettings()).toEqual([{ ...told, timeFormat: '24H' }])
  expect(bloc.settings.value.data).toMatchObject({ status: 'pending', onTheWay: ['timeFormat'] })
  await bloc.reload()
  expect(bloc.settings.value.data).toMatchObject({ status: 'applied', onTheWay: [] })
  expect(loadOne).toHaveBeenCalledOnce()
})

it('shows at once what was read before', async () => {
  const useCase = start()
  await useCase.load(camera)
  expect(shown(open(useCase))).toMatchObject({ timeFormat: 'clock12h' })
  const afterRestart = start()
  await afterRestart.known(camera.id)
  expect(shown(open(afterRestart))).toMatchObject({ timeFormat: 'clock12h' })
})

it('puts each change on top of the last, and erases once', async () => {
  const bloc = open()
  await Promise.all([
    bloc.save({ sdFormatRequired: true }),
    bloc.save({ dvrMode: false }),
    bloc.save({ onDemand: true }),
  ])
  expect(sentSettings().map(({ sdFormatRequired, dvrMode }) => [sdFormatRequired, dvrMode])).toEqual([
    [true, true],
    [undefined, false],
    [undefined, false],
  ])
  expect(local.cameras.find('300_1')?.onDemandState).toBe('onDemandPending')
})

it('keeps the old value when the cloud refuses, and goes on with the next change', async () => {
  const bloc = open()
  await bloc.reload()
  meets.PUT = failing(refused)
  await expect(bloc.save({ dvrMode: false })).rejects.toBe(refused)
  expect(shown(bloc)?.dvrMode).toBe(true)
  meets.PUT = undefined
  await bloc.save({ informationBar: false })
  expect(shown(bloc)).toMatchObject({ dvrMode: true, informationBar: false })
})

it('tells who has left the page that a change wasn’t saved', async () => {
  const bloc = open()
  await bloc.reload()
  meets.PUT = failing(refused)
  const renaming = bloc.write({ name: 'BARN' }).catch(() => 'refused')
  bloc.dispose()
  expect(await renaming).toBe('refused')
  expect(messages).toHaveBeenCalledOnce()
  expect(local.cameras.find('300_1')?.name).toBe('GATE')
})

it('saves what was changed just before the user left', async () => {
  const bloc = open()
  const saved = bloc.save({ dvrMode: false })
  bloc.dispose()
  await saved
  expect(sentSettings()).toMatchObject([{ dvrMode: false }])
})

it('shows what the phone knows when the cloud can’t be reached, with what it has yet to send', async () => {
  const before = open()
  await before.reload()
  await vi.waitFor(async () => expect(await new DeviceSettingsDbProvider(boxes).find(camera.id)).toBeDefined())
  meets.GET = failing(new AppFailure('unreachable', 'on purpose'))
  const bloc = open()
  await bloc.reload()
  expect(bloc.settings.value).toMatchObject({ status: 'failed', data: { settings: { timeFormat: 'clock12h' } } })
  await bloc.save({ dvrMode: false })
  expect(bloc.settings.value.data).toMatchObject({ settings: { dvrMode: false }, unsent: ['dvrMode'] })
  expect(sent).toEqual([])

  meets.GET = undefined
  await bloc.save({ informationBar: false })
  expect(sentSettings()).toMatchObject([{ dvrMode: false }, { dvrMode: false, informationBar: false }])
  expect(bloc.settings.value).toMatchObject({ status: 'ready', data: { unsent: [] } })
})

it('isn’t set back by an answer that is older than a change, and learns what the device refused', async () => {
  const bloc = open()
  await bloc.reload()
  let answer = () => {}
  meets.GET = new Promise<void>(resolve => {
    answer = resolve
  })
  const asked = bloc.reload()
  const saved = bloc.save({ dvrMode: false })
  answer()
  await Promise.all([asked, saved])
  expect(shown(bloc)?.dvrMode).toBe(false)

  told = { ...told, dvrMode: true }
  status = 'Failed'
  await bloc.reload()
  expect(bloc.settings.value.data).toMatchObject({ refused: ['dvrMode'], settings: { dvrMode: true } })
})
