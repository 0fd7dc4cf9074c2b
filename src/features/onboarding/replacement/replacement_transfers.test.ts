import { BehaviorSubject } from 'rxjs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CloudProvider } from '../../../cloud/cloud_provider'
import type { Operation } from '../../../cloud/operation'
import { CamerasBloc } from '../../../domain/devices/cameras_bloc'
import { CamerasUseCase } from '../../../domain/devices/cameras_use_case'
import { DeviceRecordUseCase } from '../../../domain/devices/device_record_use_case'
import { LocalCamerasUseCase } from '../../../domain/devices/local_cameras_use_case'
import { SettingsUseCase } from '../../../domain/devices/settings/settings_use_case'
import { AppFailure } from '../../../kernel/failure'
import { LiveList } from '../../../kernel/live_list'
import { Scope } from '../../../kernel/scope'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { DeviceReplacementRecord, type TransferFlags } from '../../../models/camera/device_replacement'
import { LifeCycle } from '../../../platform/life_cycle'
import { Network } from '../../../platform/network'
import { Choices } from '../../../storage/choices'
import { type dismissedReplacements, ReplacementWatch } from '../card/replacement_watch'
import { SettingsImport } from '../setup/settings_import'
import { ReplacementTransfers } from './replacement_transfers'

const pair = { oldDevicePhysicalId: 'old', deviceReplacementId: 7 }
const device = (id: string, more: object = {}) =>
  AppCameraModel.parse({ id, cloudId: 1, imei: id, model: 608, name: id, email: '', ...more })

/** Two cameras, one of which takes the other's place, and a cloud that keeps the books of it. */
const movedAt = '2026-12-02T10:00:00Z'

function start({ status = 'Completed', fresh = {}, setAt = '2026-12-02T09:55:00Z', updatedAt = movedAt } = {}) {
  const flags: TransferFlags[] = []
  const faults: AppFailure[] = []
  const cameras = new LiveList<AppCameraModel>(({ id }) => id)
  cameras.restore([device('new', { activeDeviceReplacement: pair, ...fresh }), device('old', { lat: 45, lon: -90 })])
  const kept = new BehaviorSubject<readonly { id: number }[]>([])
  const choices = {
    of: () => kept,
    change: (_: typeof dismissedReplacements, change: (all: never) => never) => kept.next(change(kept.value as never)),
  }
  const told = () => Object.assign({}, ...flags)
  const cloud = {
    send: async ({ method, body }: Operation<unknown>) => {
      const fault = faults.shift()
      if (fault) throw fault
      if (method === 'PUT') return void flags.push(body as TransferFlags)
      const devices = { oldPhysicalDeviceIdentifier: 'old', newPhysicalDeviceIdentifier: 'new' }
      return DeviceReplacementRecord.parse({ deviceReplacementId: 7, status, updatedAt, ...devices, ...told() })
    },
  }
  const isUp = new BehaviorSubject(true)
  const bringOver = vi.fn(async () => {})
  const save = vi.fn(async () => {})
  const home = new Scope('home', undefined, 'home')
    .bind(CloudProvider, () => cloud as never)
    .bind(LocalCamerasUseCase, () => ({ cameras }) as never)
    .bind(CamerasBloc, () => ({ refreshItem: async () => {} }) as never)
    .bind(CamerasUseCase, () => ({}) as never)
    .bind(SettingsUseCase, () => ({ load: async () => ({ settings: {}, timestampMs: Date.parse(setAt) }) }) as never)
    .bind(SettingsImport, () => ({ bringOver }) as never)
    .bind(DeviceRecordUseCase, () => ({ save }) as never)
    .bind(LifeCycle, () => ({ state: new BehaviorSubject('resumed') }) as never)
    .bind(Network, () => ({ isUp }) as never)
    .bind(Choices, () => choices as never)
  home.get(ReplacementTransfers).begin()
  return { home, flags, faults, isUp, bringOver, save, kept, camera: () => cameras.find('new') as AppCameraModel }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// The new camera was hung up a day after it had been added.
test.each(['Completed', 'SubscriptionTransferred'])('%s: settings and place come over once each', async status => {
  const { home, flags, bringOver, save } = start({ status })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(flags).toEqual([{ isSettingsTransferred: true }, { isLocationTransferred: true }])
  expect([bringOver.mock.calls.length, save.mock.calls.length]).toEqual([1, 1])
  home.dispose()
})

test('what the user has chosen for the new camera stays', async () => {
  const { home, flags, bringOver, save } = start({ fresh: { lat: 46, lon: -91 }, setAt: '2026-12-02T10:05:00Z' })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(flags).toEqual([{ isSettingsTransferred: true }, { isLocationTransferred: true }])
  expect([bringOver, save].some(({ mock }) => mock.calls.length > 0)).toBe(false)
  home.dispose()
})

test('who doesn’t know what the user has chosen copies nothing, and but does when they ask for it', async () => {
  const { home, flags, bringOver } = start({ updatedAt: '' })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(flags[0]).toEqual({ isSettingsTransferred: false })
  expect(bringOver).not.toHaveBeenCalled()
  const notice = () => home.get(ReplacementWatch).noticeOf(home.get(LocalCamerasUseCase).cameras.find('new') as never)
  expect(notice()).toBe('failed')
  await home.get(ReplacementTransfers).retry('settings', home.get(LocalCamerasUseCase).cameras.find('new') as never)
  expect([notice(), bringOver.mock.calls.length]).toEqual([undefined, 1])
  home.dispose()
})

test('a dismissal reaches the cloud when it can, and nothing is copied after it', async () => {
  const { home, flags, faults, isUp, bringOver, kept, camera } = start({ status: 'MediaTransferInProgress' })
  await vi.advanceTimersByTimeAsync(100)
  faults.push(new AppFailure('outage', 'down', { status: 503 }))
  home.get(ReplacementWatch).dismiss(camera())
  await vi.advanceTimersByTimeAsync(100)
  expect(kept.value).toMatchObject([{ id: 7, isTold: false }])
  isUp.next(true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(kept.value).toMatchObject([{ id: 7, isTold: true }])
  expect(flags).toEqual([{ isSettingsTransferred: true, isLocationTransferred: true }])
  expect(bringOver).not.toHaveBeenCalled()
  home.dispose()
})
