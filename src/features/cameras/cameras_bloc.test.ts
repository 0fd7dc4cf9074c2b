import { Subject } from 'rxjs'
import { beforeEach, expect, it, vi } from 'vitest'
import { expectNoLeaks } from '../../kernel/expect_no_leaks'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import type { CameraGroupModel } from '../../models/camera/camera_group_model'
import { CamerasBloc, type CamerasEvent } from './cameras_bloc'

const camera = (id: string, more = {}) =>
  AppCameraModel.parse({ id, cloudId: 1, imei: id, name: id, email: '', ...more })
const creek: CameraGroupModel = { id: 4, name: 'Creek', devices: ['a'] }
const down = new AppFailure('unreachable', 'on purpose')
const settled = () => new Promise(resolve => setTimeout(resolve))

const own = expectNoLeaks()
let kept: AppCameraModel[]
const getCameras = vi.fn<() => Promise<readonly AppCameraModel[]>>()
const getGroups = vi.fn<() => Promise<readonly CameraGroupModel[]>>()
const getCamera = vi.fn()
const events: CamerasEvent[] = []
const changes = new Subject<AppCameraModel>()
let callFromHost: (id?: string) => void

function open({ isDemoMode = false } = {}): CamerasBloc {
  const channel = {
    addHandler: ({ handle }: { handle: (id?: string) => void }) => {
      callFromHost = handle
      return () => {}
    },
  }
  const local = { changes, getCameras: async () => kept, getGroups: async () => [creek], cacheGroups: async () => {} }
  const bloc = own(
    new CamerasBloc(
      { isDemoMode, send: getGroups } as never,
      { getCameras, getCamera } as never,
      local as never,
      { restored: Promise.resolve() } as never,
      channel as never,
    ),
  )
  bloc.events.subscribe(event => events.push(event))
  return bloc
}
const idsOf = (bloc: CamerasBloc) => bloc.container.value.data?.cameras.map(({ id }) => id)

beforeEach(() => {
  events.length = 0
  kept = [camera('a'), camera('b')]
  getCameras.mockReset().mockResolvedValue([camera('a'), camera('c')])
  getGroups.mockReset().mockResolvedValue([creek])
  getCamera.mockReset()
})

it('shows what the phone has kept until the cloud answers, and keeps it when that fails', async () => {
  getCameras.mockRejectedValue(down)
  const bloc = open()
  void bloc.refresh()
  await settled()
  expect(idsOf(bloc)).toEqual(['a', 'b'])
  expect([bloc.container.value.status, events]).toEqual(['failed', ['refreshError']])

  getCameras.mockResolvedValue([camera('a'), camera('c')])
  await bloc.refresh()
  expect([bloc.container.value.status, idsOf(bloc)]).toEqual(['ready', ['a', 'c']])
})

it('with nothing to show says why instead', async () => {
  kept = []
  getCameras.mockRejectedValue(down)
  const bloc = open()
  await bloc.refresh()
  expect(bloc.container.value).toEqual({ status: 'failed', error: down, data: undefined })
  expect(events).toEqual([])
})

it('shows the devices also when the groups do not come', async () => {
  getGroups.mockRejectedValue(down)
  const bloc = open()
  await settled()
  await bloc.refresh()
  expect(idsOf(bloc)).toEqual(['a', 'c'])
  expect(bloc.container.value.data?.allGroups.map(({ id, devices }) => [id, devices])).toEqual([
    [4, ['a']],
    [-1, ['c']],
  ])
  expect(events).toEqual(['refreshError'])
})

it('asks once for all who want to know, and not again right after', async () => {
  const bloc = open()
  await Promise.all([bloc.refreshIfOld(), bloc.refresh()])
  await bloc.refreshIfOld()
  expect(getCameras).toHaveBeenCalledOnce()
})

it('begins the demo without the devices of whoever was there before', async () => {
  const bloc = open({ isDemoMode: true })
  await settled()
  expect(bloc.container.value).toEqual({ status: 'loading' })
})

it('has no use for an answer that comes after it was closed', async () => {
  let answer: (cameras: readonly AppCameraModel[]) => void = () => {}
  getCameras.mockReturnValue(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  const bloc = open()
  const refresh = bloc.refresh()
  await settled()
  bloc.dispose()
  answer([camera('late')])
  await refresh
  expect(idsOf(bloc)).toEqual(['a', 'b'])
})

it('gives up on an answer that keeps the user waiting when they ask again', async () => {
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  getCameras.mockReturnValueOnce(new Promise(() => {}))
  const bloc = open()
  void bloc.refresh()
  clock.mockReturnValue(16_000)
  await bloc.refresh()
  expect(idsOf(bloc)).toEqual(['a', 'c'])
  clock.mockRestore()
})

it('takes in a device that was changed by itself, and leaves the others as they are', async () => {
  const bloc = open()
  await bloc.refresh()
  const before = bloc.container.value.data?.cameras
  changes.next(camera('c', { name: 'Renamed' }))
  const after = bloc.container.value.data?.cameras
  expect(after?.map(({ name }) => name)).toEqual(['a', 'Renamed'])
  expect(after?.[0]).toBe(before?.[0])
})

it('keeps a device that came by itself while an older list was on its way', async () => {
  let answer: (cameras: readonly AppCameraModel[]) => void = () => {}
  getCameras.mockReturnValueOnce(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  const bloc = open()
  const refresh = bloc.refresh()
  changes.next(camera('a', { name: 'Renamed' }))
  answer([camera('a'), camera('c')])
  await refresh
  expect(bloc.container.value.data?.cameras.map(({ name }) => name)).toEqual(['Renamed', 'c'])
  await bloc.refresh()
  expect(bloc.container.value.data?.cameras[0]?.name).toBe('a')
})

it('asks for the whole list when the one device that the host names is gone', async () => {
  const bloc = open()
  getCamera.mockResolvedValueOnce(camera('c')).mockResolvedValueOnce(undefined)
  callFromHost('c')
  await settled()
  expect(getCameras).not.toHaveBeenCalled()
  callFromHost('c')
  await settled()
  expect(idsOf(bloc)).toEqual(['a', 'c'])
})
