import * as z from 'zod/mini'
import { MediaType } from '../gallery/gallery_item_model'
import { listOf, optional, whole, wireEnum, withDefault } from '../json'
import { AccessRightsType } from './access_rights'
import { ActivationState } from './activation_state'
import { AppCameraSubscriptionModel } from './camera_subscription'
import { Model } from './camera_type'
import { ActiveDeviceReplacementModel } from './device_replacement'
import { BatteryLevel, ExternalBatteryLevel, SignalStrength } from './device_status'
import { AppDeviceWeatherModel } from './device_weather'
import { FeederDeviceState } from './feeder_state'
import { FirmwareModel } from './firmware_model'
import { type CameraStateModel, OnDemandState, OnDemandStateError } from './on_demand'
import { Carrier, SimCard, SimState } from './sim_card'

/** A record of the app's own making holds its members' names, never the cloud's words. */
const own = <Member extends string>({ members }: { readonly members: readonly Member[] }) =>
  wireEnum(Object.fromEntries(members.map(member => [member, member])) as { readonly [M in Member]: M })

const StatusKnowledge = { members: ['awaited', 'known', 'missing'] } as const

const flag = withDefault(z.boolean(), false)
const texts = z.readonly(z.array(z.string()))

/**
 * One device as every screen knows it: a camera, a feeder or a weather station, with its status, its plan and its latest
 * picture. This reads what the store holds; `fromCameraModel` makes it of the cloud's records.
 */
export const AppCameraModel = z.object({
  /** Model code and device number, as in "527_860000000000000". */
  id: z.string(),
  cloudId: whole,
  /** The device number alone. */
  imei: z.string(),
  model: Model,
  name: z.string(),
  activationState: own(ActivationState).or('unknown'),
  simState: own(SimState).or('unknown'),
  isDualSim: flag,
  /** An all-in-one device, with its SIM cards built in. */
  isAio: flag,
  simCards: optional(listOf(SimCard, 'SIM card')),
  carrier: own(Carrier).optional,
  /** What the cloud calls the kind of device. */
  modelName: optional(z.string()),
  typeName: optional(z.string()),
  manufacturer: optional(z.string()),
  activeDeviceReplacement: optional(ActiveDeviceReplacementModel),
  wasSubscribed: flag,
  isDeviceNotificationEnabled: optional(z.boolean()),
  /** ISO text. */
  onboardingDate: optional(z.string()),
  estrousDate: optional(z.string()),

  lat: optional(z.number()),
  lon: optional(z.number()),
  /** Where the camera looks, in degrees. */
  rotateAngle: optional(z.number()),
  timezone: optional(z.string()),

  /** The owner's; empty when the cloud names none. */
  email: z.string(),
  ownerName: optional(z.string()),
  ownerEmail: optional(z.string()),
  ownerUserId: optional(whole),
  /** Somebody else's, shared with this user. */
  isForeign: flag,
  myAccessRights: own(AccessRightsType).optional,
  sharedWith: withDefault(texts, []),
  sharedWithCount: withDefault(whole, 0),

  /** Until the first answer, or when there is none, the card can't tell how the device is doing. */
  statusIs: own(StatusKnowledge).or('awaited'),
  /** When the status was told, in milliseconds, as long as the cloud doesn't tell a newer one. */
  statusToldAt: optional(whole),
  firmware: optional(z.string()),
  lastAvailableFirmware: optional(FirmwareModel),
  signal: own(SignalStrength).or('unknown'),
  battery: own(BatteryLevel).or('unknown'),
  batteryPercentage: optional(whole),
  externalBatteryLevel: own(ExternalBatteryLevel).optional,
  /** Charge of the solar battery. */
  solar: optional(whole),
  /** In percent. */
  sdCardFreeSpace: optional(whole),
  /** On the device's card. */
  images: optional(whole),
  videos: optional(whole),
  /** Seconds or milliseconds, to be read with `unixMs`. */
  lastSyncTimestamp: optional(whole),
  onDemandState: own(OnDemandState).optional,
  /** Why the device didn't do what it was asked for, when it told. */
  onDemandError: own(OnDemandStateError).optional,
  newPhotoCounter: optional(whole),
  weatherData: optional(AppDeviceWeatherModel),
  feederDeviceState: own(FeederDeviceState).optional,
  isCalibrated: optional(z.boolean()),
  /** In percent. */
  feedLevel: optional(whole),
  feederBattery: own(BatteryLevel).optional,

  /** Until then nobody may say that it has none. */
  isPlanKnown: flag,
  /** Has a plan that isn't waiting to be taken up again. */
  hasSubscription: flag,
  subscriptionName: optional(z.string()),
  canBeReactivated: flag,
  isLimitReached: flag,
  subscription: optional(AppCameraSubscriptionModel),

  /** The latest picture, or the parts of the latest panorama. */
  imagePaths: optional(texts),
  /** The same, small. */
  thumbnailPaths: optional(texts),
  localImagePaths: optional(texts),
  mediaType: own(MediaType).optional,
  isOnDemandImage: optional(z.boolean()),
  isHq: optional(z.boolean()),
  isVideoContent: optional(z.boolean()),
  isVideo: optional(z.boolean()),
  is4K: flag,
})
export type AppCameraModel = Readonly<z.infer<typeof AppCameraModel>> & {
  /** Addresses that are valid in this run of the app only. */
  readonly cachedImagePaths?: readonly string[] | undefined
}

/** What the store keeps. */
export const cameraToStore = ({ cachedImagePaths, ...camera }: AppCameraModel) => camera

/** What the device has just told about the request that it is followed for. */
export const deviceStateFields = ({ deviceState }: CameraStateModel): Partial<AppCameraModel> => ({
  ...(deviceState?.onDemandState && {
    onDemandState: deviceState.onDemandState,
    onDemandError: deviceState.onDemandError === 'none' ? undefined : deviceState.onDemandError,
  }),
  ...(deviceState?.newPhotoCounter !== undefined && { newPhotoCounter: deviceState.newPhotoCounter }),
})
