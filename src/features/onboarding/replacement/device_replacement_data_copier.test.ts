/*
 * Runs the real copier against an in-memory server and two cameras, `old` and `new`, to check what
 * gets copied, which result flags are sent and when copying is tried again. `start` builds the
 * fakes and starts the copier. The tests then change the server's status, the settings or the
 * connection, and move fake time forward so that polls happen. Flags sent by the copier come back
 * in later replies, so one poll's result affects the next. Each test ends by disposing the scope.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ApiCall } from '../../../cloud/api_call'
import { CloudProvider } from '../../../cloud/cloud_provider'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { CamerasUseCase } from '../../../domain/devices/cameras_use_case'
import { DeviceDetailsChangeUseCase } from '../../../domain/devices/device_details_change_use_case'
import { MulticamUseCase } from '../../../domain/devices/settings/copy_to_other_cameras/multicam_use_case'
import { SettingsChangeQueue } from '../../../domain/devices/settings/settings_change_queue'
import type { SettingsModel } from '../../../domain/devices/settings/settings_model'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/stored_on_phone/local_cameras_use_case'
import { AppFailure } from '../../../kernel/failure'
import { OptimisticList } from '../../../kernel/optimistic_list'
import { DependencyScope } from '../../../kernel/scope'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { DeviceReplacementRecord, type DeviceReplacementStepResults } from '../../../models/camera/device_replacement'
import { AppLifeCycle } from '../../../platform/life_cycle'
import { PhoneNetworkStatus } from '../../../platform/network'
import { createInMemoryPreferenceStore } from '../../../storage/in_memory_preference_store'
import { PreferenceStore } from '../../../storage/preference_store'
import {
  DeviceReplacementProgressStore,
  dismissedDeviceReplacementNotices,
} from '../card/device_replacement_progress_store'
import { DeviceReplacementDataCopier } from './device_replacement_data_copier'

const pair = { oldDevicePhysicalId: 'old', deviceReplacementId: 7 }
const device = (id: string, more: object = {}) =>
  AppCameraModel.parse({ id, cloudId: 1, imei: id, model: 608, name: id, email: '', ...more })

/**
 * Serves both as the time of the server's record and as the initial time of the new camera's
 * settings, so a simulated change is later than both.
 */
const setUpAt = '2026-12-02T10:00:00Z'

/** Two cameras, one of which replaces the other, and a server with the record of the replacement. */
function start({ status = 'Completed', newCameraFields = {} } = {}) {
  // Read anew for each reply, so a test can move the replacement to another status between two
  // polls.
  const cloudState = { status }
  const flags: DeviceReplacementStepResults[] = []
  // Each request takes one entry, whether it reads the record or sends flags. A test therefore has
  // to add a failure right before the request that should fail.
  const failures: AppFailure[] = []
  const cameras = new OptimisticList<AppCameraModel>(({ id }) => id)
  cameras.setCached([device('new', { activeDeviceReplacement: pair, timezone: 'US/Central', ...newCameraFields })])
  // The list leaves out the old camera, which the server has suspended.
  const old = device('old', { lat: 45, lon: -90, timezone: 'US/Eastern' })
  const preferences = createInMemoryPreferenceStore()
  // Later flags win over earlier ones. Before the first PUT the result is empty, so both flags are
  // undefined in the record, which is what makes the copier start copying.
  const sentFlags = () => Object.assign({}, ...flags)
  const cloud = {
    send: async ({ method, body }: ApiCall<unknown>) => {
      const failure = failures.shift()
      if (failure) throw failure
      if (method === 'PUT') return void flags.push(body as DeviceReplacementStepResults)
      const devices = { oldPhysicalDeviceIdentifier: 'old', newPhysicalDeviceIdentifier: 'new' }
      return DeviceReplacementRecord.parse({
        deviceReplacementId: 7,
        ...cloudState,
        updatedAt: setUpAt,
        ...devices,
        ...sentFlags(),
      })
    },
  }
  // Emits on each `next`, even if the value is still true, so `next(true)` is enough to simulate a
  // restored connection.
  const isUp = new BehaviorSubject(true)
  // The new camera's factory settings differ from the defaults that the app assumes.
  const settings: Record<string, SettingsModel> = {
    new: { photoBurst: 2, videoLength: 10, timeFormat: 'clock12h' },
    old: { photoBurst: 3, videoLength: 15, timeFormat: 'clock24h' },
  }
  const settingsTimeMs = { new: Date.parse(setUpAt), old: 0 }
  const load = async ({ id }: { id: 'new' | 'old' }) => ({
    settings: settings[id],
    status: 'applied',
    timestampMs: settingsTimeMs[id],
  })
  /** Simulates a change on the settings page. */
  const changeSettings = (change: SettingsModel) => {
    // Replaces the object instead of modifying it, so that settings which were loaded earlier keep
    // their old values for the comparison.
    settings.new = { ...settings.new, ...change }
    settingsTimeMs.new += 5 * 60_000
  }
  // A saved change takes effect on the new camera. A call that a test makes fail with
  // `mockRejectedValueOnce` skips this, so the settings stay as they were and the next attempt has
  // the same change to save.
  const saveSettings = vi.fn<(camera: AppCameraModel, change: SettingsModel) => Promise<unknown>>(async (_, change) => {
    changeSettings(change)
    return { refused: [] }
  })
  const save = vi.fn(async (id: string, change: object) => void cameras.change(id, () => change))
  const home = new DependencyScope('home', undefined, 'home')
    .bind(CloudProvider, () => cloud as never)
    .bind(LocalCamerasUseCase, () => ({ cameras }) as never)
    .bind(CamerasBloc, () => ({ refreshItem: async () => {} }) as never)
    .bind(CamerasUseCase, () => ({ find: async (id: string) => (id === 'old' ? old : cameras.find(id)) }) as never)
    .bind(SettingsUseCase, () => ({ load }) as never)
    .bind(
      SettingsChangeQueue,
      () => ({ save: saveSettings, withPendingChanges: (_: unknown, settings: object) => ({ settings }) }) as never,
    )
    .bind(MulticamUseCase, () => ({}) as never)
    .bind(DeviceDetailsChangeUseCase, () => ({ save }) as never)
    .bind(AppLifeCycle, () => ({ state: new BehaviorSubject('resumed') }) as never)
    .bind(PhoneNetworkStatus, () => ({ isUp }) as never)
    .bind(PreferenceStore, () => preferences)
  // Has to come after the bindings and the cached list: the copier looks up its services here and
  // polls for the camera that is already in the list.
  home.get(DeviceReplacementDataCopier).begin()
  const dismissed = () => preferences.of(dismissedDeviceReplacementNotices).value
  const camera = () => cameras.find('new') as AppCameraModel
  return {
    home,
    cloudState,
    flags,
    failures,
    isUp,
    changeSettings,
    saveSettings,
    save,
    dismissed,
    camera,
  }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each(['Completed', 'SubscriptionTransferred'])('%s: copies settings and location once each', async status => {
  // The first five seconds have to pass in this status, because the copier only captures the new
  // camera's initial settings during it. They then equal the current ones, so nothing counts as a
  // user's change and all three settings are copied.
  const { home, cloudState, flags, saveSettings, save } = start({ status: 'OnboardingCompleted' })
  await vi.advanceTimersByTimeAsync(5000)
  cloudState.status = status
  await vi.advanceTimersByTimeAsync(20_000)
  expect(flags).toEqual([{ isSettingsTransferred: true }, { isLocationTransferred: true }])
  expect(saveSettings.mock.calls.map(([, change]) => change)).toEqual([
    { photoBurst: 3, videoLength: 15, timeFormat: 'clock24h' },
  ])
  // The time zone is saved along with the settings, and the coordinates in a separate step after
  // that.
  expect(save.mock.calls).toEqual([
    ['new', { timezone: 'US/Eastern' }],
    ['new', { coordinates: { lat: 45, lon: -90 }, angle: undefined }],
  ])
  home.dispose()
})

// The captured `videoLength` is 10 and the user sets 5, so it stays. `timeFormat` was changed as
// well. `photoBurst` is still 2, as captured, so it alone becomes 3. The new camera has its own
// location, so no coordinates are saved, but the location still gets flagged as done.
test('keeps what the user has changed on the new camera, and copies the rest', async () => {
  const { home, cloudState, flags, changeSettings, saveSettings, save } = start({
    status: 'OnboardingCompleted',
    newCameraFields: { lat: 46, lon: -91 },
  })
  await vi.advanceTimersByTimeAsync(5000)
  changeSettings({ videoLength: 5 })
  cloudState.status = 'MediaTransferInProgress'
  await vi.advanceTimersByTimeAsync(5000)
  changeSettings({ timeFormat: 'clock24h' })
  cloudState.status = 'Completed'
  await vi.advanceTimersByTimeAsync(20_000)
  expect(flags).toEqual([{ isSettingsTransferred: true }, { isLocationTransferred: true }])
  expect(saveSettings.mock.calls.map(([, change]) => change)).toEqual([{ photoBurst: 3 }])
  expect(save.mock.calls).toEqual([['new', { timezone: 'US/Eastern' }]])
  home.dispose()
})

test('compares with the default settings if the initial ones weren’t captured in time', async () => {
  // The status is final from the first poll, so nothing is captured. The new camera's `photoBurst`
  // of 2 differs from the default and is taken for a user's change, so the old camera's 3 isn't
  // copied.
  const { home, saveSettings } = start()
  await vi.advanceTimersByTimeAsync(5000)
  expect(saveSettings.mock.calls.map(([, change]) => change)).toEqual([{ videoLength: 15, timeFormat: 'clock24h' }])
  home.dispose()
})

test('continues copying after a lost connection, and can retry after a refusal', async () => {
  const { home, flags, saveSettings, camera } = start()
  // A lost connection ends the poll without a flag, and the next poll tries again. The refusal
  // then is a final result, stored as false.
  saveSettings.mockRejectedValueOnce(new AppFailure('unclear', 'lost'))
  saveSettings.mockRejectedValueOnce(new AppFailure('refused', 'no'))
  // Shorter than the polling interval of three seconds, so only the first attempt has happened.
  await vi.advanceTimersByTimeAsync(1000)
  expect(flags).toEqual([])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(flags[0]).toEqual({ isSettingsTransferred: false })
  const notice = () => home.get(DeviceReplacementProgressStore).noticeOf(camera())
  expect(notice()).toBe('failed')
  await home.get(DeviceReplacementDataCopier).retry('settings', camera())
  // The three calls are the lost one, the refused one and the retry. The notice disappears because
  // a successful retry also sets the flag in the app's own record.
  expect([notice(), saveSettings.mock.calls.length]).toEqual([undefined, 3])
  home.dispose()
})

test('sends a dismissal when the server can be reached, and copies nothing afterwards', async () => {
  const { home, flags, failures, isUp, saveSettings, dismissed, camera } = start({ status: 'MediaTransferInProgress' })
  // Lets the first poll finish, so that the failure added next hits the dismissal and not the
  // poll.
  await vi.advanceTimersByTimeAsync(100)
  failures.push(new AppFailure('outage', 'down', { status: 503 }))
  home.get(DeviceReplacementProgressStore).dismiss(camera())
  // The failed request has to settle first. While it's pending, the copier skips this replacement
  // when the connection returns.
  await vi.advanceTimersByTimeAsync(100)
  expect(dismissed()).toMatchObject([{ id: 7, isTold: false }])
  isUp.next(true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(dismissed()).toMatchObject([{ id: 7, isTold: true }])
  // Only the second request is recorded, since the failed one throws before it's added. It sends
  // both flags at once.
  expect(flags).toEqual([{ isSettingsTransferred: true, isLocationTransferred: true }])
  expect(saveSettings).not.toHaveBeenCalled()
  home.dispose()
})
