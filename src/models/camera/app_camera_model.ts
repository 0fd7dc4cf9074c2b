import * as z from 'zod/mini'
import { MediaType } from '../gallery/gallery_item_model'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import { ActivationState } from './activation_state'
import { AppCameraSubscriptionModel } from './camera_subscription'
import { type CameraStateModel, OnDemandState, OnDemandStateError } from './current_camera_activity'
import { AccessRightsType } from './device_access_rights'
import { ActiveDeviceReplacementModel } from './device_replacement'
import { BatteryLevel, ExternalBatteryLevel, SignalStrength } from './device_status'
import { AppDeviceWeatherModel } from './device_weather'
import { FeederDeviceState } from './feeder_state'
import { FirmwareModel } from './firmware_model'
import { Model } from './product_model_and_device_type'
import { Carrier, SimCard, SimState } from './sim_card'

/** Schema for an enumeration that is stored on the phone with the app's names, not the server's. */
const storedEnum = <Member extends string>({ members }: { readonly members: readonly Member[] }) =>
  defineServerEnum(Object.fromEntries(members.map(member => [member, member])) as { readonly [M in Member]: M })

const StatusKnowledge = { members: ['awaited', 'known', 'missing'] } as const

const flag = createSchemaWithFallback(z.boolean(), false)
const texts = z.readonly(z.array(z.string()))

/**
 * The app's record of a device: a camera, feeder or weather station, with its status, plan and latest photo. This
 * schema parses stored records; `fromCameraModel` creates them from server responses.
 */
export const AppCameraModel = z.object({
  /** Model code and IMEI: "527_860000000000000". */
  id: z.string(),
  /** The server's `deviceId`, as in gallery items. */
  cloudId: roundedDownNumberSchema,
  /** The IMEI alone, while `id` also contains the model code. */
  imei: z.string(),
  model: Model,
  name: z.string(),
  activationState: storedEnum(ActivationState).or('unknown'),
  simState: storedEnum(SimState).or('unknown'),
  isDualSim: flag,
  /** All-in-one device, whose SIM cards are built in. */
  isAio: flag,
  simCards: createOptionalSchema(createLenientListSchema(SimCard, 'SIM card')),
  carrier: storedEnum(Carrier).optional,
  /** Not the model, but the device's category, which determines its plans and prices. */
  modelName: createOptionalSchema(z.string()),
  typeName: createOptionalSchema(z.string()),
  manufacturer: createOptionalSchema(z.string()),
  activeDeviceReplacement: createOptionalSchema(ActiveDeviceReplacementModel),
  wasSubscribed: flag,
  isDeviceNotificationEnabled: createOptionalSchema(z.boolean()),
  /** A date and time in ISO format. */
  onboardingDate: createOptionalSchema(z.string()),
  estrousDate: createOptionalSchema(z.string()),

  lat: createOptionalSchema(z.number()),
  lon: createOptionalSchema(z.number()),
  /** Direction of the camera in degrees. */
  rotateAngle: createOptionalSchema(z.number()),
  timezone: createOptionalSchema(z.string()),

  /** The owner's email, or an empty string. */
  email: z.string(),
  ownerName: createOptionalSchema(z.string()),
  ownerEmail: createOptionalSchema(z.string()),
  ownerUserId: createOptionalSchema(roundedDownNumberSchema),
  /** Owned by another user, who shares it. */
  isForeign: flag,
  myAccessRights: storedEnum(AccessRightsType).optional,
  sharedWith: createSchemaWithFallback(texts, []),
  sharedWithCount: createSchemaWithFallback(roundedDownNumberSchema, 0),

  /** Whether the device's status is known: `awaited` until the first response, `missing` if the server has none. */
  statusIs: storedEnum(StatusKnowledge).or('awaited'),
  /** When the device's status was received: see `getReceiptTimeMs`. */
  statusToldAt: createOptionalSchema(roundedDownNumberSchema),
  firmware: createOptionalSchema(z.string()),
  lastAvailableFirmware: createOptionalSchema(FirmwareModel),
  signal: storedEnum(SignalStrength).or('unknown'),
  battery: storedEnum(BatteryLevel).or('unknown'),
  batteryPercentage: createOptionalSchema(roundedDownNumberSchema),
  externalBatteryLevel: storedEnum(ExternalBatteryLevel).optional,
  /** Level of the solar battery in percent. */
  solar: createOptionalSchema(roundedDownNumberSchema),
  /** Free space of the memory card in percent. */
  sdCardFreeSpace: createOptionalSchema(roundedDownNumberSchema),
  /** Number of photos on the memory card. */
  images: createOptionalSchema(roundedDownNumberSchema),
  videos: createOptionalSchema(roundedDownNumberSchema),
  /** In seconds or milliseconds. Convert it with `convertTimestampToMs`. */
  lastSyncTimestamp: createOptionalSchema(roundedDownNumberSchema),
  /** When `onDemandState` or `feederDeviceState` was received, or changed by a request of this user. */
  activityReceivedAt: createOptionalSchema(roundedDownNumberSchema),
  onDemandState: storedEnum(OnDemandState).optional,
  /** Why the latest request to the device failed, if known. */
  onDemandError: storedEnum(OnDemandStateError).optional,
  newPhotoCounter: createOptionalSchema(roundedDownNumberSchema),
  weatherData: createOptionalSchema(AppDeviceWeatherModel),
  feederDeviceState: storedEnum(FeederDeviceState).optional,
  isCalibrated: createOptionalSchema(z.boolean()),
  /** How full the feeder's hopper is, in percent. */
  feedLevel: createOptionalSchema(roundedDownNumberSchema),
  feederBattery: storedEnum(BatteryLevel).optional,

  /** Whether the plan has been loaded. Only then can a missing plan mean that there is none. */
  isPlanKnown: flag,
  /** Whether the device has a plan that isn't paused. */
  hasSubscription: flag,
  subscriptionName: createOptionalSchema(z.string()),
  canBeReactivated: flag,
  isLimitReached: flag,
  subscription: createOptionalSchema(AppCameraSubscriptionModel),

  /** The latest photo, or the parts of the latest panorama. */
  imagePaths: createOptionalSchema(texts),
  thumbnailPaths: createOptionalSchema(texts),
  localImagePaths: createOptionalSchema(texts),
  mediaType: storedEnum(MediaType).optional,
  isOnDemandImage: createOptionalSchema(z.boolean()),
  isHq: createOptionalSchema(z.boolean()),
  isVideoContent: createOptionalSchema(z.boolean()),
  isVideo: createOptionalSchema(z.boolean()),
  is4K: flag,
})
export type AppCameraModel = Readonly<z.infer<typeof AppCameraModel>> & {
  /** Object URLs, which are only valid until the app is closed. */
  readonly cachedImagePaths?: readonly string[] | undefined
}

/** Whether the device's battery and firmware are known. Until its first sync, the server has an empty status. */
export const hasReportedStatus = ({ statusIs, lastSyncTimestamp = 0, battery }: AppCameraModel): boolean =>
  statusIs === 'known' && (lastSyncTimestamp > 0 || battery !== 'unknown')

export const getCameraFieldsToStore = ({ cachedImagePaths, ...camera }: AppCameraModel) => camera

const hourMs = 3_600_000

/**
 * The current time in milliseconds, rounded up to a full hour, since each change of a record is stored and renders its
 * card.
 */
export const getReceiptTimeMs = (): number => Math.ceil(Date.now() / hourMs) * hourMs

/** Whether information from this time may be outdated: since then, the device may have synced or got new batteries. */
export const isOverAnHourOld = (receivedAt: number | undefined, now = Date.now()): boolean =>
  receivedAt !== undefined && now - receivedAt >= hourMs

/** Returns the fields that change when a device begins or ends an activity, such as a feeding. */
export const getCameraFieldsFromActivity = (
  activity: Partial<Pick<AppCameraModel, 'onDemandState' | 'onDemandError' | 'feederDeviceState'>>,
) => ({ ...activity, activityReceivedAt: getReceiptTimeMs() })

/** Returns the fields of a camera that change with a new device state, such as the progress of a photo request. */
export const getCameraFieldsFromDeviceState = ({ deviceState }: CameraStateModel): Partial<AppCameraModel> => ({
  ...(deviceState?.onDemandState &&
    getCameraFieldsFromActivity({
      onDemandState: deviceState.onDemandState,
      onDemandError: deviceState.onDemandError === 'none' ? undefined : deviceState.onDemandError,
    })),
  ...(deviceState?.newPhotoCounter !== undefined && { newPhotoCounter: deviceState.newPhotoCounter }),
})
