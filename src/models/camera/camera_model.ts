import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  roundedDownNumberSchema,
} from '../json_schemas'
import { ActivationState } from './activation_state'
import { AccessRightsType } from './device_access_rights'
import { ActiveDeviceReplacementModel } from './device_replacement'
import { CameraTypeModel, Model } from './product_model_and_device_type'
import { Carrier, SimCard, SimState } from './sim_card'
import { UserModel } from './user_model'

/** A device as registered on the server. Battery, signal and so on are in its status. */
export const CameraModel = z.object({
  deviceId: roundedDownNumberSchema,
  /** Model code and IMEI: "527_860000000000000". */
  physicalDeviceIdentifier: z.string(),
  /** The IMEI without the model code. */
  originalDeviceIdentifier: createOptionalSchema(z.string()),
  deviceType: createOptionalSchema(CameraTypeModel),
  deviceModel: Model,
  manufacturer: createOptionalSchema(z.string()),
  carrier: Carrier.or('unknown'),
  ownerUser: createOptionalSchema(UserModel),
  latitude: createOptionalSchema(z.number()),
  longitude: createOptionalSchema(z.number()),
  rotateAngle: createOptionalSchema(z.number()),
  timezone: createOptionalSchema(z.string()),
  /** Name that the user has given the device. May be empty. */
  name: createSchemaWithFallback(z.string(), ''),
  lifecycleState: ActivationState.or('unknown'),
  simStatus: SimState.or('unknown'),
  isDualSim: createSchemaWithFallback(z.boolean(), false),
  isForeign: createSchemaWithFallback(z.boolean(), false),
  sharedWith: createSchemaWithFallback(z.readonly(z.array(z.string())), []),
  simCards: createOptionalSchema(createLenientListSchema(SimCard, 'SIM card')),
  /** Unknown rights count as the most restricted ones. */
  accessRights: AccessRightsType.optionalOr('viewOnly'),
  sharedWithCount: createSchemaWithFallback(roundedDownNumberSchema, 0),
  estrousDate: createOptionalSchema(z.string()),
  wasSubscribed: createSchemaWithFallback(z.boolean(), false),
  isDeviceNotificationEnabled: createSchemaWithFallback(z.boolean(), false),
  activeDeviceReplacement: createOptionalSchema(ActiveDeviceReplacementModel),
})
export type CameraModel = z.infer<typeof CameraModel>
