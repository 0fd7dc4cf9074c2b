import { defineServerEnum } from '../json_schemas'

/** The user's rights to a device that is shared with them. */
export const AccessRightsType = defineServerEnum({ fullRights: 'FullRights', viewOnly: 'ViewOnly' })
export type AccessRightsType = (typeof AccessRightsType.members)[number]

const rightsByPermission = {
  viewStatus: ['fullRights', 'viewOnly'],
  changeSettings: ['fullRights'],
  requestLiveView: ['fullRights'],
  requestOnDemand: ['fullRights'],
  hqRequest: ['fullRights'],
  firmwareUpdate: ['fullRights'],
  removePhoto: ['fullRights'],
  favoritePhoto: ['fullRights'],
  tagManagement: ['fullRights'],
  grouping: ['fullRights'],
  buckScoringRequest: ['fullRights'],
  viewSubscription: [],
  changeSubscription: [],
  viewSharedDevices: [],
  changeSharedDevices: [],
} satisfies Record<string, readonly AccessRightsType[]>

/** Actions that need certain rights to a device. */
export type AppCameraPermissions = keyof typeof rightsByPermission

/** The fields of a device that determine the user's rights. Several types of records have them. */
interface PerhapsShared {
  readonly isForeign: boolean
  readonly myAccessRights?: AccessRightsType | undefined
  readonly accessRights?: AccessRightsType | undefined
}

/** Whether the user has a permission for a device. Owners have all permissions. */
export function hasPermission(device: PerhapsShared, permission: AppCameraPermissions): boolean {
  if (!device.isForeign) return true
  const userRights = device.myAccessRights ?? device.accessRights
  const sufficientRights: readonly AccessRightsType[] = rightsByPermission[permission]
  return userRights !== undefined && sufficientRights.includes(userRights)
}

/** Whether the user may see where the device is. People with "Can view" may not: hunters keep their places secret. */
export const maySeeLocation = (device: PerhapsShared): boolean => hasPermission(device, 'changeSettings')
