import * as z from 'zod/mini'
import { listOf, optional, whole, withDefault } from '../json'
import { AccessRightsType } from './access_rights'
import { ActivationState } from './activation_state'
import { CameraTypeModel, Model } from './camera_type'
import { ActiveDeviceReplacementModel } from './device_replacement'
import { Carrier, SimCard, SimState } from './sim_card'
import { UserModel } from './user_model'

/** A device as registered on the server. Battery, signal and so on are in its status. */
export const CameraModel = z.object({
  deviceId: whole,
  /** Model code and IMEI: "527_860000000000000". */
  physicalDeviceIdentifier: z.string(),
  /** The IMEI without the model code. */
  originalDeviceIdentifier: optional(z.string()),
  deviceType: optional(CameraTypeModel),
  deviceModel: Model,
  manufacturer: optional(z.string()),
  carrier: Carrier.or('unknown'),
  ownerUser: optional(UserModel),
  latitude: optional(z.number()),
  longitude: optional(z.number()),
  rotateAngle: optional(z.number()),
  timezone: optional(z.string()),
  /** Name that the user has given the device. May be empty. */
  name: withDefault(z.string(), ''),
  lifecycleState: ActivationState.or('unknown'),
  simStatus: SimState.or('unknown'),
  isDualSim: withDefault(z.boolean(), false),
  isForeign: withDefault(z.boolean(), false),
  sharedWith: withDefault(z.readonly(z.array(z.string())), []),
  simCards: optional(listOf(SimCard, 'SIM card')),
  /** Unknown rights count as the most restricted ones. */
  accessRights: AccessRightsType.optionalOr('viewOnly'),
  sharedWithCount: withDefault(whole, 0),
  estrousDate: optional(z.string()),
  wasSubscribed: withDefault(z.boolean(), false),
  isDeviceNotificationEnabled: withDefault(z.boolean(), false),
  activeDeviceReplacement: optional(ActiveDeviceReplacementModel),
})
export type CameraModel = z.infer<typeof CameraModel>
