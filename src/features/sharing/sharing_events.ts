import type { AccessRightsType } from '../../models/camera/device_access_rights'
import type { SharedAccessSource } from './sharing_routes'

/**
 * Names of the analytics events. In each pair, the first name is for users who came from the account page, the second
 * for those who came from a device card.
 */
const eventNames = {
  open: ['Shared Access_Select Device', 'Device Card_Share_My Device_Select Device'],
  rights: ['Shared Access_Select Device_Rights', 'Device Card_Share_My Device_Select Device_Rights'],
  save: [
    'Shared Access_Select Device_Rights_Change Rights_Save',
    'Device Card_Share_My Device_Select Device_Rights_Change Rights_Save',
  ],
  addUser: ['Shared Access_Select Device_Add User', 'Device Card Open_Share_Add User'],
  removeAccess: ['Shared Access_Select Device_Remove Access', 'Device Card Open_Share_Remove Access'],
  removeDevice: ['Shared Access_Shared with Me_Remove Device', 'Device Card_Share_Shared with Me_Remove Device'],
} as const

export const getSharingAnalyticsEventName = (what: keyof typeof eventNames, source: SharedAccessSource): string =>
  eventNames[what][source === 'profile' ? 0 : 1]

export const getAccessRightsAnalyticsProperties = (rights: AccessRightsType) => ({
  'Current Rights': rights === 'fullRights' ? 'full' : rights,
})

/** Last part of the analytics event's name when the user confirms that a device is no longer shared. */
export const getUnshareButtonNameForAnalytics = (source: SharedAccessSource): string =>
  source === 'profile' ? 'Confirm' : 'Remove'
