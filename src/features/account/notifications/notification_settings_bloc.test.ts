import { expect, it, vi } from 'vitest'
import { OptimisticList } from '../../../kernel/optimistic_list'
import { ServerData } from '../../../kernel/server_data'
import { AppCameraModel } from '../../../models/camera/app_camera_model'
import { groupCamerasForNotificationSettings, NotificationSettingsBloc } from './notification_settings_bloc'

const camera = (id: string, isOn: boolean, model = '608') =>
  AppCameraModel.parse({
    id,
    cloudId: id.charCodeAt(0),
    imei: id,
    name: id,
    email: '',
    model,
    isDeviceNotificationEnabled: isOn,
  })
const cameras = [camera('a', true), camera('b', false), camera('c', true), camera('f', false, '527')]
const group = (id: number, ...devices: string[]) => ({ id, name: `Group ${id}`, devices })

it('turns a group on if all its cameras are on, ignores feeders, and adds a group for the other cameras', () => {
  const groups = [group(1, 'a', 'f'), group(2, 'a', 'b'), group(3), group(4, 'f')]
  const shown = groupCamerasForNotificationSettings(groups, cameras, 'rest').map(({ id, devices, isOn }) => [
    id,
    devices.join(),
    isOn,
  ])
  expect(shown).toEqual([
    [1, 'a', true],
    [2, 'a,b', false],
    [3, '', false],
    [4, '', false],
    [-1, 'c', true],
  ])
  expect(groupCamerasForNotificationSettings([], cameras, 'rest')).toEqual([])
})

it('sends only the cameras that change, and shows no change that the server has refused', async () => {
  const list = new OptimisticList<AppCameraModel>(({ id }) => id)
  list.setCached(cameras)
  const send = vi.fn(async () => undefined as never)
  const reloadDevices = vi.fn(async () => {})
  const bloc = new NotificationSettingsBloc({ send }, { cameras: list }, { request: new ServerData(reloadDevices) })
  await bloc.setDevices(['a', 'b', 'f'], true)
  expect(send).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ body: { devices: [{ deviceId: 98, isEnabled: true }] } }),
  )
  expect(list.find('b')?.isDeviceNotificationEnabled).toBe(true)
  expect(reloadDevices).toHaveBeenCalledOnce()
  send.mockRejectedValueOnce(new Error('on purpose'))
  await expect(bloc.setDevices(['a'], false)).rejects.toThrow('on purpose')
  expect(list.find('a')?.isDeviceNotificationEnabled).toBe(true)
})

it('shows a change until it is sent, even if the devices are reloaded meanwhile', async () => {
  const list = new OptimisticList<AppCameraModel>(({ id }) => id)
  list.setCached(cameras)
  const reload = () => list.startRequest().replaceAll(cameras)
  const responses: (() => void)[] = []
  const send = () => new Promise<never>(resolve => responses.push(resolve as () => void))
  const bloc = new NotificationSettingsBloc({ send }, { cameras: list }, { request: new ServerData(async () => {}) })
  const areOn = () => bloc.applyPendingChanges(list.records.value ?? []).map(each => each.isDeviceNotificationEnabled)
  const first = bloc.setDevices(['a'], false)
  const second = bloc.setDevices(['b'], true)
  reload()
  expect(areOn()).toEqual([false, true, true, false])
  await vi.waitFor(() => expect(responses).toHaveLength(1))
  responses[0]?.()
  await first
  expect(areOn()).toEqual([false, true, true, false])
  await vi.waitFor(() => expect(responses).toHaveLength(2))
  responses[1]?.()
  await second
  expect(areOn()).toEqual([false, true, true, false])
})
