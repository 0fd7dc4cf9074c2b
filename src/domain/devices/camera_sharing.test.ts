/*
 * Tests how sharing changes reach the local device list, the cached sharing states and the list of
 * share offers. The use case and the invitations bloc are real, while `respond` plays the server.
 * It is looked up at each request, so a test can assign a new answer after `open()`. The offers
 * load as soon as the bloc is opened, so `respond` must be set before that.
 */
import { deleteDB } from 'idb'
import { BehaviorSubject } from 'rxjs'
import { afterEach, expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import { AppCameraModel } from '../../models/camera/app_camera_model'
import { CameraModel } from '../../models/camera/camera_model'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import { KeyValueStore } from '../../storage/key_value_store'
import { createLocalCamerasUseCaseForTests } from '../../testing/test_local_cameras'
import { CameraSharingUseCase } from './camera_sharing_use_case'
import { DeviceSharingInvitationsBloc } from './device_sharing_invitations_bloc'
import { cachedDeviceSharingStates } from './sharing_states'
import type { StatusEventsByDeviceId } from './status_events/bread_crumb_provider'

const down = new AppFailure('unreachable', 'on purpose')
const invite = (id: string) => CameraModel.parse({ deviceId: 1, physicalDeviceIdentifier: id })

let respond: (path: string) => Promise<unknown>
/**
 * Never reset between tests, so a count of its calls includes those of earlier tests.
 */
const reload = vi.fn()
const opened: { dispose(): void }[] = []

async function open() {
  const boxes = new KeyValueStore('test')
  await deleteDB('test')
  const devices = createLocalCamerasUseCaseForTests(boxes)
  // The restore has to end before the list is set, so that the two don't compete for its content.
  await devices.restored
  const sharedWith = ['dale@example.com']
  devices.cameras.setCached([
    AppCameraModel.parse({ id: 'a', cloudId: 1, imei: 'a', name: 'A', email: '', sharedWith }),
  ])
  const cloud = { send: ({ path }: { path: string }) => respond(path) }
  const analytics = { async updateUserProperties() {} }
  const tokens = { read: async () => undefined }
  const preferences = createInMemoryPreferenceStore()
  const sharing = new CameraSharingUseCase({ cloud, devices, tokens, analytics, preferences } as never)
  const container = new BehaviorSubject({ status: 'ready' })
  const eventsByDevice = new BehaviorSubject<StatusEventsByDeviceId>(new Map())
  const invites = new DeviceSharingInvitationsBloc(
    sharing,
    { container, request: { reload } } as never,
    { eventsByDevice },
    preferences,
  )
  opened.push(devices, invites)
  return { devices, sharing, invites, eventsByDevice, preferences }
}
afterEach(() => {
  // Empties the array while looping over its former content, so that each object is disposed only
  // once.
  for (const each of opened.splice(0)) each.dispose()
})

it('updates whom a device is shared with as soon as the server has accepted the change', async () => {
  respond = async () => []
  const { devices, sharing, preferences } = await open()
  await sharing.setAccessRights(new Map([['a', 'viewOnly']]), ['dale@example.com', 'guide@example.com'])
  expect(devices.cameras.find('a')).toMatchObject({
    sharedWith: ['dale@example.com', 'guide@example.com'],
    sharedWithCount: 2,
  })
  // The local list changes only after the server's answer, so a refusal leaves the count at 2.
  respond = async () => Promise.reject(down)
  await expect(sharing.unshareDevices(['dale@example.com'], ['a'])).rejects.toBe(down)
  expect(devices.cameras.find('a')?.sharedWithCount).toBe(2)

  const people = ['dale@example.com', 'guide@example.com'].map(email => ({
    email,
    isAccepted: true,
    accessRights: 'viewOnly' as const,
  }))
  // The cached state names the device '1', while the list has it with the ID 'a' and the cloud ID
  // 1. Comparing the plain IDs would miss it, and the person would stay in the cache.
  preferences.set(cachedDeviceSharingStates, [{ physicalDeviceId: '1', deviceName: 'A', userSharedDevices: people }])
  respond = async () => undefined
  await sharing.unshareDevices(['dale@example.com'], ['a'])
  expect(preferences.of(cachedDeviceSharingStates).value?.[0]?.userSharedDevices).toEqual(people.slice(1))
})

it('removes a share offer that was accepted, and keeps it if the request fails', async () => {
  respond = async () => [invite('x'), invite('y')]
  const { invites } = await open()
  // The first load runs in the background, so the test waits for both offers before it changes the
  // answer.
  await vi.waitFor(() => expect(invites.invites.value).toHaveLength(2))
  respond = async () => Promise.reject(down)
  await expect(invites.acceptShareInvite('x')).rejects.toBe(down)
  expect(invites.invites.value).toHaveLength(2)
  respond = async () => undefined
  await invites.acceptShareInvite('x')
  expect(invites.invites.value).toEqual([invite('y')])
  // Only the whole list contains the position of the new device.
  expect(reload).toHaveBeenCalledOnce()
})

it('removes a share offer that its owner has withdrawn', async () => {
  respond = async () => [invite('x'), invite('y')]
  const { invites } = await open()
  await vi.waitFor(() => expect(invites.invites.value).toHaveLength(2))
  const refused = new AppFailure('refused', 'on purpose')
  // The list of offers still loads, now without 'x', while any other request is refused. That
  // tells the two cases apart: 'x' is missing from the list and counts as withdrawn, but 'y' is
  // still offered, so its refusal reaches the caller.
  respond = async path => (path.endsWith('/awaited') ? [invite('y')] : Promise.reject(refused))
  expect(await invites.acceptShareInvite('x')).toBe('withdrawn')
  expect(invites.invites.value).toEqual([invite('y')])
  await expect(invites.acceptShareInvite('y')).rejects.toBe(refused)
})

it('reloads the share offers when an event reports another shared device', async () => {
  respond = async () => [invite('x')]
  const { invites, eventsByDevice } = await open()
  await vi.waitFor(() => expect(invites.invites.value).toHaveLength(1))
  const getInvites = vi.fn(async () => [invite('x'), invite('y')])
  respond = getInvites
  // An event other than 'sharedDevice' doesn't load the offers again.
  eventsByDevice.next(new Map([['x', ['lowBattery']]]))
  expect(getInvites).not.toHaveBeenCalled()
  // The first round reports 'y' as shared and loads the offers. The second adds 'newPhotos' to the
  // same device, which is a new map but no new share, so one request remains the total.
  for (const others of [0, 1]) {
    eventsByDevice.next(new Map([['y', ['sharedDevice', ...Array(others).fill('newPhotos')]]]))
    await vi.waitFor(() => expect(invites.invites.value).toHaveLength(2))
  }
  expect(getInvites).toHaveBeenCalledOnce()
})
