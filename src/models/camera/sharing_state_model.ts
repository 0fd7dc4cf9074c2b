import * as z from 'zod/mini'
import { listSchema, optionalSchema } from '../json_schemas'
import { AccessRightsType } from './access_rights'

/** A user with whom a device is shared. */
const SharedDeviceStateModel = z.object({
  email: z.string(),
  /** Whether the user has accepted the invitation. */
  isAccepted: z.boolean(),
  accessRights: AccessRightsType.or('viewOnly'),
})

/** All users with whom a device is shared. */
export const SharingStateModel = z.object({
  /** The device's physical identifier, or its cloud ID as a string. */
  physicalDeviceId: optionalSchema(z.string()),
  deviceName: z.string(),
  userSharedDevices: listSchema(SharedDeviceStateModel, 'share of a device'),
})
export type SharingStateModel = z.infer<typeof SharingStateModel>
