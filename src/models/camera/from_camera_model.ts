/*
 * Merges what the server tells about a device in separate answers into one flat `AppCameraModel`.
 * `fromCameraModel` starts with defaults for unknown data and spreads the fields of the registered
 * device, status, feeder state and plan over them, in that order; where two sources set the same
 * field, the later one wins. Each source has its own exported function that returns just its part
 * of the model, so a part can also be produced without the others. These functions don't change
 * their input.
 */
import type { MediaType } from '../gallery/gallery_item_model'
import { type AppCameraModel, getCameraFieldsFromActivity, getReceiptTimeMs } from './app_camera_model'
import type { CameraModel } from './camera_model'
import { type CameraPlanSummaryModel, transmissionFor } from './camera_plan_model'
import { createCameraSubscriptionFromPlan } from './camera_subscription'
import { deviceTypeOf } from './device_kind'
import type { DeviceStatusModel } from './device_status'
import { getWeatherFromDeviceStatus } from './device_weather'
import { cameraStateByFeederState, type FeederStateModel } from './feeder_state'
import type { FirmwareModel } from './firmware_model'
import type { TransmissionCounterType } from './photo_and_video_counters'
import type { SimState } from './sim_card'

/** Data of a device that the app loads with separate requests. */
interface DeviceDetails {
  /**
   * If this is missing, `statusIs` stays 'awaited', and signal and battery stay 'unknown'.
   */
  readonly status?: DeviceStatusModel | undefined
  /**
   * Undefined means that the plan isn't known yet, not that there is none.
   * `getCameraFieldsFromPlan` treats undefined the other way.
   */
  readonly subscription?: CameraPlanSummaryModel | undefined
  /**
   * Overrides the on-demand state from `status`, because it is merged later.
   */
  readonly feederStateModel?: FeederStateModel | undefined
  readonly lastAvailableFirmware?: FirmwareModel | undefined
  readonly onboardingDate?: string | undefined
  // Images of the device's latest photo.
  readonly imagePaths?: readonly string[] | undefined
  readonly thumbnailPaths?: readonly string[] | undefined
  readonly localImagePaths?: readonly string[] | undefined
  readonly mediaType?: MediaType | undefined
  readonly isOnDemandImage?: boolean | undefined
  readonly isHq?: boolean | undefined
  readonly isVideoContent?: boolean | undefined
  readonly isVideo?: boolean | undefined
  /**
   * Counts as false if the key is left out.
   */
  readonly is4K?: boolean | undefined
}

/** The fields that come from a device's plan, while the app doesn't know the plan. */
export const unknownPlan = {
  isPlanKnown: false,
  hasSubscription: false,
  subscriptionName: undefined,
  canBeReactivated: false,
  isLimitReached: false,
  subscription: undefined,
} satisfies Partial<AppCameraModel>

/** Creates an `AppCameraModel` from the server's data. Missing details count as unknown. */
export function fromCameraModel(camera: CameraModel, details: DeviceDetails = {}): AppCameraModel {
  // These three need converting. The others already have the model's field names and are spread
  // last, unchanged, so a key passed as undefined still overwrites an earlier value.
  const { status, subscription, feederStateModel, ...others } = details
  return {
    statusIs: 'awaited',
    signal: 'unknown',
    battery: 'unknown',
    ...unknownPlan,
    is4K: false,
    ...getCameraFieldsFromRegisteredDevice(camera),
    ...(status && getCameraFieldsFromStatus(status)),
    ...(feederStateModel && getCameraFieldsFromFeederState(feederStateModel)),
    ...(subscription && getCameraFieldsFromPlan(subscription, camera)),
    ...others,
  } as AppCameraModel
}

/**
 * Returns the fields known from the registration alone. A name of only spaces is replaced by an
 * identifier, but any other name is kept as it is, including spaces around it. `email` is an empty
 * string if there is no owner, while `ownerEmail` stays undefined, so only the latter tells a
 * missing owner apart.
 */
export function getCameraFieldsFromRegisteredDevice(camera: CameraModel) {
  const { deviceType, ownerUser } = camera
  return {
    id: camera.physicalDeviceIdentifier,
    cloudId: camera.deviceId,
    imei: camera.originalDeviceIdentifier ?? 'Unknown',
    model: camera.deviceModel,
    name: camera.name.trim() ? camera.name : (camera.originalDeviceIdentifier ?? camera.physicalDeviceIdentifier),
    activationState: camera.lifecycleState,
    simState: effectiveSimState(camera),
    isDualSim: camera.isDualSim,
    isAio: deviceType?.isAllInOneSim ?? false,
    simCards: camera.simCards,
    carrier: camera.carrier,
    modelName: deviceType?.category,
    typeName: deviceType?.deviceTypeName,
    manufacturer: camera.manufacturer,
    activeDeviceReplacement: camera.activeDeviceReplacement,
    wasSubscribed: camera.wasSubscribed,
    isDeviceNotificationEnabled: camera.isDeviceNotificationEnabled,
    estrousDate: camera.estrousDate,

    lat: camera.latitude,
    lon: camera.longitude,
    rotateAngle: camera.rotateAngle,
    timezone: camera.timezone,

    email: ownerUser?.email ?? '',
    ownerName: ownerUser?.name,
    ownerEmail: ownerUser?.email,
    ownerUserId: ownerUser?.userId,
    isForeign: camera.isForeign,
    myAccessRights: camera.accessRights,
    sharedWith: camera.sharedWith,
    sharedWithCount: camera.sharedWithCount,
  } satisfies Partial<AppCameraModel>
}

/**
 * Returns the device properties that come from the device's status. Cameras, weather stations and feeders have
 * different properties.
 */
export function getCameraFieldsFromStatus(status: DeviceStatusModel) {
  // Shared by the three kinds. `statusToldAt` is the time when the app received the status, while
  // `lastSyncTimestamp` comes from the status itself. `as const` keeps 'known' a literal type,
  // which the model's `statusIs` needs.
  const common = {
    statusIs: 'known',
    statusToldAt: getReceiptTimeMs(),
    firmware: status.firmwareVersion,
    signal: status.signalStrength,
    battery: status.batteryLevelBar,
    lastSyncTimestamp: status.lastSyncDateUnixTime,
  } as const
  // There is no default case: a new kind needs its own, or the function returns undefined and even
  // the common fields are lost.
  switch (status.kind) {
    case 'camera':
      // The external battery's bar goes to `externalBatteryLevel` and its number to `solar`, so
      // 'Bar_3' and 80 become 'bar3' and 80. The activity is passed on even if `deviceState` is
      // missing; it is undefined then.
      return {
        ...common,
        batteryPercentage: status.batteryLevel,
        externalBatteryLevel: status.externalBatteryLevelBar,
        solar: status.externalBatteryLevel,
        sdCardFreeSpace: status.sdCardFreeSpace,
        images: status.sdCardCountOfImages,
        videos: status.sdCardCountOfVideos,
        ...getCameraFieldsFromActivity({ onDemandState: status.deviceState?.onDemandState }),
        newPhotoCounter: status.deviceState?.newPhotoCounter,
      } satisfies Partial<AppCameraModel>
    case 'weatherStation':
      // A weather station gets no activity fields and no battery percentage. Its measurements stay
      // together in `weatherData`.
      return {
        ...common,
        externalBatteryLevel: status.externalBatteryLevelBar,
        solar: status.externalBatteryLevel,
        weatherData: getWeatherFromDeviceStatus(status),
      } satisfies Partial<AppCameraModel>
    case 'feeder':
      // The feeder's activity isn't in its status. It comes from `getCameraFieldsFromFeederState`,
      // so both are needed for a complete feeder.
      return {
        ...common,
        batteryPercentage: status.batteryLevel,
        isCalibrated: status.isCalibrated,
        feedLevel: status.feedLevel,
        feederBattery: status.meterBatteryBar,
      } satisfies Partial<AppCameraModel>
  }
}

/**
 * Translates the on-demand state first, so that feeders and cameras share the same activity
 * handling. The feeder's own state is passed along unchanged.
 */
export const getCameraFieldsFromFeederState = (feeder: FeederStateModel) =>
  getCameraFieldsFromActivity({
    onDemandState: cameraStateByFeederState[feeder.onDemandState],
    feederDeviceState: feeder.state,
  })

/**
 * Returns the fields of an `AppCameraModel` that come from the device's plan. If `plan` is undefined, the device has
 * no plan.
 */
export function getCameraFieldsFromPlan(
  plan: CameraPlanSummaryModel | undefined,
  { deviceType, deviceModel }: Pick<CameraModel, 'deviceType' | 'deviceModel'>,
) {
  // Undefined both without a plan and for a plan without `cameraPlan`. That's why
  // `hasSubscription` checks `plan` too: a plan of unknown status counts as a subscription, one in
  // 'reactivation' doesn't.
  const status = plan?.cameraPlan?.status
  const isCamera = deviceTypeOf(deviceModel) === 'camera'
  return {
    isPlanKnown: true,
    hasSubscription: plan !== undefined && status !== 'reactivation',
    subscriptionName: plan?.basicPlan?.name,
    canBeReactivated: status === 'expiringActive',
    // Only cameras have a limit of photos and videos.
    isLimitReached: isCamera && (isUsedUp(plan, 'image') || isUsedUp(plan, 'video')),
    subscription: plan && createCameraSubscriptionFromPlan(plan, deviceType?.category),
  } satisfies Partial<AppCameraModel>
}

/** Whether the plan's limit for photos or videos is reached. False if there is no limit. */
const isUsedUp = (plan: CameraPlanSummaryModel | undefined, counter: TransmissionCounterType): boolean =>
  plan !== undefined && transmissionFor(plan, counter)?.leftLimit === 0

/** States of SIM cards, the worst first. A device with several SIM cards gets the worst of their states. */
const simStatesByWeight = [
  'activationFailed',
  'deactivation',
  'activation',
  'deactivated',
  'activated',
] as const satisfies readonly SimState[]

/**
 * Searches by severity, not by card order: for cards that are 'activated' and 'deactivation', the
 * second entry of `simStatesByWeight` matches first, so the result is 'deactivation'.
 */
export function effectiveSimState({ deviceType, simStatus, simCards }: CameraModel): SimState {
  // A missing device type also ends here, and the device's own SIM status applies.
  if (!deviceType?.isAllInOneSim) return simStatus
  // Only a missing list counts as a failed activation. An empty list, or cards whose states aren't
  // in `simStatesByWeight`, give 'unknown' below.
  if (!simCards) return 'activationFailed'
  return simStatesByWeight.find(state => simCards.some(card => card.status === state)) ?? 'unknown'
}
