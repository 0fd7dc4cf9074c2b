import { CameraModel } from '../../models/camera/camera_model'
import { AccessRightsType } from '../../models/camera/device_access_rights'
import { SharingStateModel } from '../../models/camera/sharing_state_model'
import { createListResponseSchema } from '../../models/json_schemas'
import { defineApiCall } from '../api_call'

// Users are identified by their email addresses, devices by their physical identifiers.

// What the changes below are about. Neither names a device, since some changes are for several.
const receivedShares = '/share/received'
const ownShares = '/share/own'

/** Devices that others have offered to share with the user. */
export const getShareInvites = () =>
  defineApiCall('GET', '/api/v1/device-management/share/awaited', {
    responseSchema: createListResponseSchema(CameraModel, 'offered device'),
  })

export const acceptShare = (id: string) =>
  defineApiCall('PATCH', '/api/v1/device-management/share/accept', {
    query: { physicalDeviceIdentifier: id },
    about: receivedShares,
    ifOutcomeUnknown: 'repeat',
  })

export const refuseShare = (id: string) =>
  defineApiCall('PATCH', '/api/v1/device-management/share/refuse', {
    query: { physicalDeviceIdentifier: id },
    about: receivedShares,
    ifOutcomeUnknown: 'repeat',
    alreadyAppliedCodes: ['DeviceDoesNotExist'],
  })

/** Ends the user's access to devices that others share with them. */
export const refuseMultipleShares = (users: readonly string[], ids: readonly string[]) =>
  defineApiCall('PATCH', '/api/v1/device-management/share/multiple/refuse', {
    body: { usersToRefuse: users, devicesToRefuse: ids },
    about: receivedShares,
    ifOutcomeUnknown: 'repeat',
  })

export const getSharingStates = () =>
  defineApiCall('GET', '/api/v2/device-management/share/state', {
    responseSchema: createListResponseSchema(SharingStateModel, 'sharing state'),
  })

/** Shares devices with users, or changes the rights of these users. */
export const setAccessRights = (users: readonly string[], rights: ReadonlyMap<string, AccessRightsType>) =>
  defineApiCall('POST', '/api/v1/device-management/share/access/rights', {
    body: {
      usersToShareAccessRights: users,
      devicesToShareAccessRights: Array.from(rights, ([physicalDeviceIdentifier, right]) => ({
        physicalDeviceIdentifier,
        accessRights: AccessRightsType.toWire(right),
      })),
    },
    about: ownShares,
    ifOutcomeUnknown: 'repeat',
  })

export const unshareMultiple = (ids: readonly string[], users: readonly string[]) =>
  defineApiCall('DELETE', '/api/v1/device-management/share/multiple', {
    body: { usersToUnshare: users, devicesToUnshare: ids },
    about: ownShares,
    ifOutcomeUnknown: 'repeat',
  })
