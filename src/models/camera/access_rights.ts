import { wireEnum } from '../json'

/** What the owner of a shared device allows this user. */
export const AccessRightsType = wireEnum({ fullRights: 'FullRights', viewOnly: 'ViewOnly' })
export type AccessRightsType = (typeof AccessRightsType.members)[number]

const whoMay = {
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

/** What a user may do with a device. */
export type AppCameraPermissions = keyof typeof whoMay

/** What rights depend on. The app's record, the cloud's and a picture's camera all tell it. */
interface PerhapsShared {
  readonly isForeign: boolean
  readonly myAccessRights?: AccessRightsType | undefined
  readonly accessRights?: AccessRightsType | undefined
}

/** Owners may do everything with their devices. */
export function hasPermission(device: PerhapsShared, permission: AppCameraPermissions): boolean {
  if (!device.isForeign) return true
  const mine = device.myAccessRights ?? device.accessRights
  const enough: readonly AccessRightsType[] = whoMay[permission]
  return mine !== undefined && enough.includes(mine)
}
