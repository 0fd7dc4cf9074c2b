import { CameraGroupModel } from '../../models/camera/camera_group_model'
import { createListResponseSchema } from '../../models/json_schemas'
import { buildApiPath, defineApiCall } from '../api_call'

export const getGroups = () =>
  defineApiCall('GET', '/api/v1/device-management/group', {
    responseSchema: createListResponseSchema(CameraGroupModel, 'group'),
  })

/**
 * Creates a group. Its name must be unique: after a lost response, the app looks for this name to check whether the
 * group was created.
 */
export const createGroup = (groupName: string) =>
  defineApiCall('POST', '/api/v1/device-management/group', {
    body: { groupName },
    ifOutcomeUnknown: async ask => (await ask(getGroups())).some(({ name }) => name === groupName),
  })

export const renameGroup = (groupId: number, groupName: string) =>
  defineApiCall('PATCH', buildApiPath`/api/v1/device-management/group/${groupId}`, {
    body: { groupName },
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

export const deleteGroup = (groupId: number) =>
  defineApiCall('DELETE', buildApiPath`/api/v1/device-management/group/${groupId}`, { ifOutcomeUnknown: 'repeat' })

export const addDevicesToGroup = (groupId: number, ids: readonly string[]) =>
  defineApiCall('POST', buildApiPath`/api/v1/device-management/group/${groupId}/devices`, {
    body: ids,
    ifOutcomeUnknown: 'repeat',
  })

export const removeDevicesFromGroup = (groupId: number, ids: readonly string[]) =>
  defineApiCall('DELETE', buildApiPath`/api/v1/device-management/group/${groupId}/devices`, {
    body: ids,
    ifOutcomeUnknown: 'repeat',
  })

/** Changes the order of devices in a group. `ids` must contain all of them. */
export const setGroupDevicesOrder = (groupId: number, ids: readonly string[]) =>
  defineApiCall('POST', buildApiPath`/api/v1/device-management/group/${groupId}/ordered-devices`, {
    body: ids.map((devicePhysicalId, orderId) => ({ devicePhysicalId, orderId })),
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/** Changes the order of the user's groups. `groupIds` must contain all of them. */
export const setGroupsOrder = (groupIds: readonly number[]) =>
  defineApiCall('POST', '/api/v1/device-management/group/ordered-groups', {
    body: groupIds.map((groupId, orderId) => ({ groupId, orderId })),
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })

/** Changes the order of the user's devices. `cloudIds` must contain all of them. */
export const setCamerasOrder = (userId: number, cloudIds: readonly number[]) =>
  defineApiCall('POST', '/api/v1/device-management/ordered-devices', {
    body: cloudIds.map((deviceId, orderId) => ({ userId, deviceId, orderId })),
    keepalive: true,
    ifOutcomeUnknown: 'repeat',
  })
