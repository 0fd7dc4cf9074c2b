import type { MediaType } from '../gallery/gallery_item_model'
import type { AppCameraModel } from './app_camera_model'
import type { CameraModel } from './camera_model'
import { type CameraPlanModel, type TransmissionCounterType, transmissionFor } from './camera_plan_model'
import { subscriptionFromPlan } from './camera_subscription'
import type { DeviceStatusModel } from './device_status'
import { weatherFromStatus } from './device_weather'
import { type FeederStateModel, feederOnDemandStates } from './feeder_state'
import type { FirmwareModel } from './firmware_model'
import type { SimState } from './sim_card'

/** What the cloud tells of a device besides its registration, each in an answer of its own. */
export interface DeviceDetails {
  readonly status?: DeviceStatusModel | undefined
  /** The plan that the device is on. */
  readonly subscription?: CameraPlanModel | undefined
  readonly feederStateModel?: FeederStateModel | undefined
  readonly lastAvailableFirmware?: FirmwareModel | undefined
  readonly onboardingDate?: string | undefined
  // These come from the latest picture.
  readonly imagePaths?: readonly string[] | undefined
  readonly thumbnailPaths?: readonly string[] | undefined
  readonly localImagePaths?: readonly string[] | undefined
  readonly mediaType?: MediaType | undefined
  readonly isOnDemandImage?: boolean | undefined
  readonly isHq?: boolean | undefined
  readonly isVideoContent?: boolean | undefined
  readonly isVideo?: boolean | undefined
  readonly is4K?: boolean | undefined
}

/** Makes the app's one record of a device. */
export function fromCameraModel(camera: CameraModel, details: DeviceDetails = {}): AppCameraModel {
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
    onboardingDate: details.onboardingDate,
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

    ...fromStatus(details.status, details.feederStateModel),
    lastAvailableFirmware: details.lastAvailableFirmware,
    ...fromPlan(details.subscription, deviceType?.category),

    imagePaths: details.imagePaths,
    thumbnailPaths: details.thumbnailPaths,
    localImagePaths: details.localImagePaths,
    mediaType: details.mediaType,
    isOnDemandImage: details.isOnDemandImage,
    isHq: details.isHq,
    isVideoContent: details.isVideoContent,
    isVideo: details.isVideo,
    is4K: details.is4K ?? false,
  }
}

/** Each kind of device reports other things besides what all do. */
function fromStatus(status: DeviceStatusModel | undefined, feederState: FeederStateModel | undefined) {
  const camera = status?.kind === 'camera' ? status : undefined
  const station = status?.kind === 'weatherStation' ? status : undefined
  const feeder = status?.kind === 'feeder' ? status : undefined
  return {
    firmware: status?.firmwareVersion,
    signal: status?.signalStrength ?? 'unknown',
    battery: status?.batteryLevelBar ?? 'unknown',
    batteryPercentage: (camera ?? feeder)?.batteryLevel,
    externalBatteryLevel: (camera ?? station)?.externalBatteryLevelBar,
    solar: (camera ?? station)?.externalBatteryLevel,
    lastSyncTimestamp: status?.lastSyncDateUnixTime,
    sdCardFreeSpace: camera?.sdCardFreeSpace,
    images: camera?.sdCardCountOfImages,
    videos: camera?.sdCardCountOfVideos,
    onDemandState: feederState ? feederOnDemandStates[feederState.onDemandState] : camera?.deviceState?.onDemandState,
    newPhotoCounter: camera?.deviceState?.newPhotoCounter,
    weatherData: station && weatherFromStatus(station),
    feederDeviceState: feederState?.state,
    isCalibrated: feeder?.isCalibrated,
    feedLevel: feeder?.feedLevel,
    feederBattery: feeder?.meterBatteryBar,
  }
}

function fromPlan(plan: CameraPlanModel | undefined, category: string | undefined) {
  const status = plan?.cameraPlan?.status
  return {
    hasSubscription: plan !== undefined && status !== 'reactivation',
    subscriptionName: plan?.basicPlan?.name,
    canBeReactivated: status === 'expiringActive',
    isLimitReached: isUsedUp(plan, 'image') || isUsedUp(plan, 'video'),
    subscription: plan && subscriptionFromPlan(plan, category),
  }
}

/** A counter without a limit is never used up. */
const isUsedUp = (plan: CameraPlanModel | undefined, counter: TransmissionCounterType): boolean =>
  plan !== undefined && transmissionFor(plan, counter)?.leftLimit === 0

/** What is wrong with one card is wrong with the device, so troubles come first. */
const simStatesByWeight = [
  'activationFailed',
  'deactivation',
  'activation',
  'deactivated',
  'activated',
] as const satisfies readonly SimState[]

export function effectiveSimState({ deviceType, simStatus, simCards }: CameraModel): SimState {
  if (!deviceType?.isAllInOneSim) return simStatus
  if (!simCards) return 'activationFailed'
  return simStatesByWeight.find(state => simCards.some(card => card.status === state)) ?? 'unknown'
}
