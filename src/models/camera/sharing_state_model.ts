import * as z from 'zod/mini'
import { listOf, optional } from '../json'
import { AccessRightsType } from './access_rights'

/** One user's share in a device. */
export const SharedDeviceStateModel = z.object({
  email: z.string(),
  /** Has taken up the invitation. */
  isAccepted: z.boolean(),
  accessRights: AccessRightsType.or('viewOnly'),
})
export type SharedDeviceStateModel = z.infer<typeof SharedDeviceStateModel>

/** With whom a device is shared. */
export const SharingStateModel = z.object({
  /** The device's physical identifier, or its cloud id as text. */
  physicalDeviceId: optional(z.string()),
  deviceName: z.string(),
  userSharedDevices: listOf(SharedDeviceStateModel, 'share of a device'),
})
export type SharingStateModel = z.infer<typeof SharingStateModel>
