import * as z from 'zod/mini'
import { listSchema, optionalSchema, schemaWithFallback, wholeNumberSchema } from '../json_schemas'
import { AccessRightsType } from './access_rights'
import { ActivationState } from './activation_state'
import { CameraTypeModel, Model } from './camera_type'
import { ActiveDeviceReplacementModel } from './device_replacement'
import { Carrier, SimCard, SimState } from './sim_card'
import { UserModel } from './user_model'

/** A device as registered on the server. Battery, signal and so on are in its status. */
export const CameraModel = z.object({
  deviceId: wholeNumberSchema,
  /** Model code and IMEI: "527_860000000000000". */
  physicalDeviceIdentifier: z.string(),
  /** The IMEI without the model code. */
  originalDeviceIdentifier: optionalSchema(z.string()),
  deviceType: optionalSchema(CameraTypeModel),
  deviceModel: Model,
  manufacturer: optionalSchema(z.string()),
  carrier: Carrier.or('unknown'),
  ownerUser: optionalSchema(UserModel),
  latitude: optionalSchema(z.number()),
  longitude: optionalSchema(z.number()),
  rotateAngle: optionalSchema(z.number()),
  timezone: optionalSchema(z.string()),
  /** Name that the user has given the device. May be empty. */
  name: schemaWithFallback(z.string(), ''),
  lifecycleState: ActivationState.or('unknown'),
  simStatus: SimState.or('unknown'),
  isDualSim: schemaWithFallback(z.boolean(), false),
  isForeign: schemaWithFallback(z.boolean(), false),
  sharedWith: schemaWithFallback(z.readonly(z.array(z.string())), []),
  simCards: optionalSchema(listSchema(SimCard, 'SIM card')),
  /** Unknown rights count as the most restricted ones. */
  accessRights: AccessRightsType.optionalOr('viewOnly'),
  sharedWithCount: schemaWithFallback(wholeNumberSchema, 0),
  estrousDate: optionalSchema(z.string()),
  wasSubscribed: schemaWithFallback(z.boolean(), false),
  isDeviceNotificationEnabled: schemaWithFallback(z.boolean(), false),
  activeDeviceReplacement: optionalSchema(ActiveDeviceReplacementModel),
})
export type CameraModel = z.infer<typeof CameraModel>
