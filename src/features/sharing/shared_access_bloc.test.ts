/*
 * Checks how people are found for a device and how chosen or pending rights become requests. The
 * tests run the real bloc on an in-memory preference store and a fake sharing service, which
 * `open` sets up and loads first. They then look at the calls the fake received and at the errors
 * that reach the caller.
 */
import { expect, it, vi } from 'vitest'
import { AppFailure } from '../../kernel/failure'
import type { AccessRightsType } from '../../models/camera/device_access_rights'
import { SharingStateModel } from '../../models/camera/sharing_state_model'
import { createInMemoryPreferenceStore } from '../../storage/in_memory_preference_store'
import {
  getAccessRightsToSave,
  getPeopleWithDeviceAccess,
  SharedAccessBloc,
  type UnsavedAccessRights,
} from './shared_access_bloc'

const camera = (id: string, cloudId: number, ...sharedWith: string[]) => ({ id, cloudId, sharedWith })
const [c1, c2] = [camera('C1', 1, 'a@x.com'), camera('C2', 2)]
/**
 * Refers to C1 by its `cloudId`, as a string. The first test expects the right 'Admin' to come
 * back as 'viewOnly'.
 */
const states = [
  SharingStateModel.parse({
    physicalDeviceId: '1',
    deviceName: 'One',
    userSharedDevices: [{ email: 'a@x.com', isAccepted: true, accessRights: 'Admin' }],
  }),
]

const rightsOf = (email: string, rights: AccessRightsType) => new Map([[email, rights]])

async function open(serverStates = states) {
  const preferences = createInMemoryPreferenceStore()
  const sharing = {
    getSharingStates: vi.fn(async () => serverStates),
    setAccessRights: vi.fn(async (_: ReadonlyMap<string, AccessRightsType>, __: readonly string[]) => {}),
    unshareDevices: vi.fn(async () => {}),
  }
  const bloc = new SharedAccessBloc(sharing, preferences)
  await bloc.request.load()
  // `sent` reads the calls when it is invoked, so it includes later requests. It puts the
  // addresses first and turns each map into pairs that are easy to compare.
  return { bloc, sharing, sent: () => sharing.setAccessRights.mock.calls.map(([ids, emails]) => [emails, [...ids]]) }
}

it('finds a device’s people by either of its IDs, or in its own data until the list has loaded', () => {
  expect(getPeopleWithDeviceAccess(c1, states)).toEqual([
    { email: 'a@x.com', isAccepted: true, accessRights: 'viewOnly' },
  ])
  expect(getPeopleWithDeviceAccess(c2, states)).toEqual([])
  // Without a list, `sharedWith` supplies the address, the answer is unknown and the right is
  // assumed to be 'viewOnly'.
  expect(getPeopleWithDeviceAccess(c1, undefined)).toEqual([
    { email: 'a@x.com', isAccepted: undefined, accessRights: 'viewOnly' },
  ])
})

it('shares in two requests at most, and leaves out people who have the right already', async () => {
  const { bloc, sharing, sent } = await open()
  const choice = new Map([
    ['a@x.com', 'viewOnly'],
    ['b@x.com', 'fullRights'],
    ['d@x.com', 'viewOnly'],
  ] as const)
  await bloc.shareWithUsers([c1, c2], choice)
  // biome-ignore format: one request a line
  expect(sent()).toEqual([
    [['a@x.com', 'd@x.com'], [['C2', 'viewOnly'], ['C1', 'viewOnly']]],
    [['b@x.com'], [['C1', 'fullRights'], ['C2', 'fullRights']]],
  ])
  await bloc.shareWithUsers([c1], new Map([['a@x.com', 'viewOnly']]))
  expect(sharing.setAccessRights).toHaveBeenCalledTimes(2)
  // The person has removed the device since the list was loaded, so sharing it again sends a request.
  await bloc.shareWithUsers([camera('C1', 1)], new Map([['a@x.com', 'viewOnly']]))
  expect(sent().at(-1)).toEqual([['a@x.com'], [['C1', 'viewOnly']]])
})

it('saves the rights of all devices, and rejects if one was refused', async () => {
  // Identified by `id`, unlike the entry for C1, so saving has to match both kinds.
  const ofC2 = {
    physicalDeviceId: 'C2',
    deviceName: 'Two',
    userSharedDevices: [{ email: 'b@x.com', isAccepted: true, accessRights: 'fullRights' as const }],
  }
  const { bloc, sharing } = await open([...states, ofC2])
  const refusal = new AppFailure('refused', 'on purpose')
  // Only the first call fails. The second one must still go out, and the caller must get this same
  // error object.
  sharing.setAccessRights.mockRejectedValueOnce(refusal)
  const pending: UnsavedAccessRights = new Map([
    ['C1', rightsOf('a@x.com', 'fullRights')],
    ['C2', rightsOf('b@x.com', 'viewOnly')],
  ])
  await expect(bloc.saveAccessRights(pending, [c1, c2])).rejects.toBe(refusal)
  expect(sharing.setAccessRights).toHaveBeenCalledTimes(2)
})

it('doesn’t invite a person again who has lost the device before their rights were saved', async () => {
  const { bloc, sharing } = await open()
  const pending: UnsavedAccessRights = new Map([['C1', rightsOf('a@x.com', 'fullRights')]])
  expect(getAccessRightsToSave(pending, [c1, c2], bloc.states.value)).toEqual(pending)
  // Another phone has removed the person. This phone only finds out when it loads the list again.
  sharing.getSharingStates.mockRejectedValueOnce(new AppFailure('unreachable', 'on purpose')).mockResolvedValue([])
  // The reload fails, so it isn't known whether the person is gone, and the change stays pending.
  // The next attempt loads an empty list, which settles it: the change is refused and dropped.
  await expect(bloc.saveAccessRights(pending, [c1, c2])).rejects.toMatchObject({ kind: 'unreachable' })
  expect(getAccessRightsToSave(pending, [c1, c2], bloc.states.value)).toEqual(pending)
  await expect(bloc.saveAccessRights(pending, [c1, c2])).rejects.toMatchObject({ kind: 'refused' })
  expect(getAccessRightsToSave(pending, [c1, c2], bloc.states.value).size).toBe(0)
  // Holds for both attempts: no rights are sent unless the reloaded list still has the person.
  expect(sharing.setAccessRights).not.toHaveBeenCalled()
})

it('drops a change that was reverted', () => {
  // The pending right equals the loaded one. The camera's entry has to go as well, not just the
  // person, or the size would be 1.
  expect(getAccessRightsToSave(new Map([['C1', rightsOf('a@x.com', 'viewOnly')]]), [c1], states).size).toBe(0)
})
