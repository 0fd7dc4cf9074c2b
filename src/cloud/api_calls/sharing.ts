import { AccessRightsType } from '../../models/camera/access_rights'
import { CameraGroupModel } from '../../models/camera/camera_group_model'
import { CameraModel } from '../../models/camera/camera_model'
import { SharingStateModel } from '../../models/camera/sharing_state_model'
import { createListResponseSchema } from '../../models/json_schemas'
import { buildApiPath, createApiCall } from '../api_call'

// Users are identified by their email addresses, devices by their physical identifiers.

/** Devices that others have offered to share with the user. */
export const getShareInvites = () =>
  createApiCall('GET', '/api/v1/device-management/share/awaited', {
    responseSchema: createListResponseSchema(CameraModel, 'offered device'),
  })

export const acceptShare = (id: string) =>
  createApiCall('PATCH', '/api/v1/device-management/share/accept', {
    query: { physicalDeviceIdentifier: id },
    ifOutcomeUnknown: 'repeat',
  })

export const refuseShare = (id: string) =>
  createApiCall('PATCH', '/api/v1/device-management/share/refuse', {
    query: { physicalDeviceIdentifier: id },
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['DeviceDoesNotExist'],
  })

/** Ends the user's access to devices that others share with them. */
export const refuseMultipleShares = (users: readonly string[], ids: readonly string[]) =>
  createApiCall('PATCH', '/api/v1/device-management/share/multiple/refuse', {
    body: { usersToRefuse: users, devicesToRefuse: ids },
    ifOutcomeUnknown: 'repeat',
  })

export const getSharingStates = () =>
  createApiCall('GET', '/api/v2/device-management/share/state', {
    responseSchema: createListResponseSchema(SharingStateModel, 'sharing state'),
  })

/** Shares devices with users, or changes their rights. */
export const setAccessRights = (users: readonly string[], rights: ReadonlyMap<string, AccessRightsType>) =>
  createApiCall('POST', '/api/v1/device-management/share/access/rights', {
    body: {
      usersToShareAccessRights: users,
      devicesToShareAccessRights: Array.from(rights, ([physicalDeviceIdentifier, right]) => ({
        physicalDeviceIdentifier,
        accessRights: AccessRightsType.toWire(right),
      })),
    },
    ifOutcomeUnknown: 'repeat',
  })

export const unshareMultiple = (ids: readonly string[], users: readonly string[]) =>
  createApiCall('DELETE', '/api/v1/device-management/share/multiple', {
    body: { usersToUnshare: users, devicesToUnshare: ids },
    ifOutcomeUnknown: 'repeat',
  })

export const getGroups = () =>
  createApiCall('GET', '/api/v1/device-management/group', {
    responseSchema: createListResponseSchema(CameraGroupModel, 'group'),
  })

/**
 * Creates a group. Its name must be unique: after a lost response, the app looks for this name to check whether the group
 * was created.
 */
export const createGroup = (groupName: string) =>
  createApiCall('POST', '/api/v1/device-management/group', {
    body: { groupName },
    ifOutcomeUnknown: async ask => (await ask(getGroups())).some(({ name }) => name === groupName),
  })

export const renameGroup = (groupId: number, groupName: string) =>
  createApiCall('PATCH', buildApiPath`/api/v1/device-management/group/${groupId}`, {
    body: { groupName },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

export const deleteGroup = (groupId: number) =>
  createApiCall('DELETE', buildApiPath`/api/v1/device-management/group/${groupId}`, { ifOutcomeUnknown: 'repeat' })

export const addDevicesToGroup = (groupId: number, ids: readonly string[]) =>
  createApiCall('POST', buildApiPath`/api/v1/device-management/group/${groupId}/devices`, {
    body: ids,
    ifOutcomeUnknown: 'repeat',
  })

export const removeDevicesFromGroup = (groupId: number, ids: readonly string[]) =>
  createApiCall('DELETE', buildApiPath`/api/v1/device-management/group/${groupId}/devices`, {
    body: ids,
    ifOutcomeUnknown: 'repeat',
  })

/** Changes the order of devices in a group. `ids` must contain all of them. */
export const setGroupDevicesOrder = (groupId: number, ids: readonly string[]) =>
  createApiCall('POST', buildApiPath`/api/v1/device-management/group/${groupId}/ordered-devices`, {
    body: ids.map((devicePhysicalId, orderId) => ({ devicePhysicalId, orderId })),
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/** Changes the order of the user's groups. `groupIds` must contain all of them. */
export const setGroupsOrder = (groupIds: readonly number[]) =>
  createApiCall('POST', '/api/v1/device-management/group/ordered-groups', {
    body: groupIds.map((groupId, orderId) => ({ groupId, orderId })),
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/** Changes the order of the user's devices. `cloudIds` must contain all of them. */
export const setCamerasOrder = (userId: number, cloudIds: readonly number[]) =>
  createApiCall('POST', '/api/v1/device-management/ordered-devices', {
    body: cloudIds.map((deviceId, orderId) => ({ userId, deviceId, orderId })),
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })
