import * as z from 'zod/mini'
import { createLenientListSchema, createOptionalSchema, createSchemaWithFallback } from '../json_schemas'
import { AccessRightsType } from './device_access_rights'

/** A user with whom a device is shared. */
const SharedDeviceStateModel = z.object({
  email: z.string(),
  /** Whether this person has accepted the invitation. If unknown, it's safer to say that they have access. */
  isAccepted: createSchemaWithFallback(z.boolean(), true),
  accessRights: AccessRightsType.or('viewOnly'),
})

/** All users with whom a device is shared. */
export const SharingStateModel = z.object({
  /** Either the device's `id`, or its `cloudId` as a string. */
  physicalDeviceId: createOptionalSchema(z.string()),
  deviceName: createSchemaWithFallback(z.string(), ''),
  userSharedDevices: createLenientListSchema(SharedDeviceStateModel, 'share of a device'),
})
export type SharingStateModel = z.infer<typeof SharingStateModel>
