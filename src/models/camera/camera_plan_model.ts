import * as z from 'zod/mini'
import { listOf, optional, whole, wireEnum } from '../json'
import { timeSpan } from './time_span'

export const SubscriptionStatus = wireEnum({
  active: 'Active',
  downgradingActive: 'DowngradingActive',
  expiringActive: 'ExpiringActive',
  trialPeriod: 'TrialPeriod',
  activeNotPaid: 'ActiveNotPaid',
  reactivation: 'Reactivation',
  suspendingActive: 'SuspendingActive',
  unknown: 'unknown',
})
export type SubscriptionStatus = (typeof SubscriptionStatus.members)[number]

export const TransmissionCounterType = wireEnum({
  image: 'Image',
  video: 'Video',
  hdPhoto: 'HDPhoto',
  hdVideo: 'HDVideo',
  photoOnDemand: 'PhotoOnDemand',
  videoOnDemand: 'VideoOnDemand',
  videoPackage: 'AdditionalVideoPackage',
  unknown: 'unknown',
})
export type TransmissionCounterType = (typeof TransmissionCounterType.members)[number]

/** How much of one kind the plan has sent and may still send. Without a `leftLimit` there is no limit. */
export const TransmissionInfoModel = z.object({
  counterName: TransmissionCounterType.or('unknown'),
  used: optional(whole),
  leftLimit: optional(whole),
})
export type TransmissionInfoModel = z.infer<typeof TransmissionInfoModel>

export const FirmwareCompatibilities = z.object({ deviceType: z.string(), minFirmwareVersion: z.string() })
export type FirmwareCompatibilities = z.infer<typeof FirmwareCompatibilities>

export const PlanFeatureModel = z.object({
  featureId: whole,
  firmwareCompatibilities: optional(z.array(FirmwareCompatibilities)),
})
export type PlanFeatureModel = z.infer<typeof PlanFeatureModel>

export const BasicCameraPlanModel = z.object({
  id: whole,
  name: z.string(),
  features: listOf(PlanFeatureModel, 'plan feature'),
})
export type BasicCameraPlanModel = z.infer<typeof BasicCameraPlanModel>

export const CameraPlanInfoModel = z.object({
  status: SubscriptionStatus.or('unknown'),
  physicalDeviceIdentifier: optional(z.string()),
  /** In months. */
  duration: optional(whole),
})
export type CameraPlanInfoModel = z.infer<typeof CameraPlanInfoModel>

/** The plan that a device is on, as far as the device itself shows it. */
export const CameraPlanModel = z.object({
  /** What the catalogue says of the plan. */
  basicPlan: optional(BasicCameraPlanModel),
  /** What holds for this device. */
  cameraPlan: optional(CameraPlanInfoModel),
  transmissionInfo: listOf(TransmissionInfoModel, 'plan counter'),
  /** Ids of the features that the device has on top. */
  featureExtensionSubscription: z.pipe(
    optional(z.array(whole)),
    z.transform(ids => ids ?? []),
  ),
  liveViewEnabled: optional(z.boolean()),
  /** Live-view times are in seconds. */
  liveViewDuration: timeSpan,
  liveViewDurationUsed: timeSpan,
  freeLiveViewRemainingTime: timeSpan,
})
export type CameraPlanModel = z.infer<typeof CameraPlanModel>

const liveViewFeatureId = 2

export const liveViewFeature = (plan: BasicCameraPlanModel | undefined): PlanFeatureModel | undefined =>
  plan?.features.find(feature => feature.featureId === liveViewFeatureId)

export const transmissionFor = (plan: CameraPlanModel, counter: TransmissionCounterType) =>
  plan.transmissionInfo.find(info => info.counterName === counter)
