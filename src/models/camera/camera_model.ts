import * as z from 'zod/mini'
import { listOf, optional, whole, withDefault } from '../json'
import { AccessRightsType } from './access_rights'
import { ActivationState } from './activation_state'
import { CameraTypeModel, Model } from './camera_type'
import { ActiveDeviceReplacementModel } from './device_replacement'
import { Carrier, SimCard, SimState } from './sim_card'
import { UserModel } from './user_model'

/** A device as the cloud has it registered. How it is doing is told by its status. */
export const CameraModel = z.object({
  deviceId: whole,
  /** Model code and device number, as in "527_860000000000000". */
  physicalDeviceIdentifier: z.string(),
  /** The device number alone. */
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
  /** Perhaps empty: a device without a name is still the user's. */
  name: withDefault(z.string(), ''),
  lifecycleState: ActivationState.or('unknown'),
  simStatus: SimState.or('unknown'),
  isDualSim: withDefault(z.boolean(), false),
  isForeign: withDefault(z.boolean(), false),
  sharedWith: withDefault(z.readonly(z.array(z.string())), []),
  simCards: optional(listOf(SimCard, 'SIM card')),
  /** Rights that the app doesn't know are the least ones. */
  accessRights: AccessRightsType.optionalOr('viewOnly'),
  sharedWithCount: withDefault(whole, 0),
  estrousDate: optional(z.string()),
  wasSubscribed: withDefault(z.boolean(), false),
  isDeviceNotificationEnabled: withDefault(z.boolean(), false),
  activeDeviceReplacement: optional(ActiveDeviceReplacementModel),
})
export type CameraModel = z.infer<typeof CameraModel>
