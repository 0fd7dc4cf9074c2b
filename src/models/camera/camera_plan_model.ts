import * as z from 'zod/mini'
import { listOf, optional, whole, wireEnum } from '../json'
import { BasicCameraPlanModel, hasTierPricing, liveViewFeature, pricesFor } from '../plans/basic_plan_model'
import { CardModel } from '../plans/card_model'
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

/** The subscription itself. Dates are milliseconds; of charges and ends, which are midnights in UTC, only the day counts. */
export const CameraPlanInfoModel = z.object({
  id: optional(whole),
  status: SubscriptionStatus.or('unknown'),
  physicalDeviceIdentifier: optional(z.string()),
  basicSubscriptionId: optional(whole),
  /** In months. */
  duration: optional(whole),
  /** When the device was subscribed; while it is paused, when it goes on. A real moment. */
  subscriptionUnixDatetime: optional(whole),
  expirationDate: optional(whole),
  resumeOnDate: optional(whole),
  nextBillingDate: optional(whole),
  /** What the subscription goes on with. */
  prolongationBasicSubscriptionId: optional(whole),
  prolongationDuration: optional(whole),
  /** The card that pays for it. */
  cardInfo: optional(CardModel),
  daysTillLimitReset: optional(whole),
  daysRemaining: optional(whole),
})
export type CameraPlanInfoModel = z.infer<typeof CameraPlanInfoModel>

const DelayedPromoCodeDetail = z.object({
  type: wireEnum({
    percentageDiscount: 'PercentageDiscount',
    valueDiscount: 'ValueDiscount',
    freeOfCharge: 'FreeOfCharge',
    freeOfChargeFeature: 'FreeOfChargeFeature',
    unknown: 'unknown',
  }).or('unknown'),
  value: z.number(),
  code: z.string(),
})
export type DelayedPromoCodeDetail = z.infer<typeof DelayedPromoCodeDetail>

/** Codes that count from a later charge on. */
export const DelayedPromoCodes = z.object({
  cameraSubscriptionType: wireEnum({
    unknown: 'Unknown',
    current: 'Current',
    upcomingDowngrade: 'UpcomingDowngrade',
  }).or('unknown'),
  details: listOf(DelayedPromoCodeDetail, 'delayed promo code'),
})
export type DelayedPromoCodes = z.infer<typeof DelayedPromoCodes>

const shownOnCards = {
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
}

/** As much of a plan as the device's card shows: reading all prices of sixty plans would keep an old phone busy. */
export const ListedPlanModel = z.object({
  ...shownOnCards,
  basicPlan: optional(z.pick(BasicCameraPlanModel, { id: true, name: true, features: true })),
})
export type ListedPlanModel = z.infer<typeof ListedPlanModel>

/** The plan that a device is on. */
export const CameraPlanModel = z.object({
  ...shownOnCards,
  currencyCode: optional(z.string()),
  /** What the device pays a month. */
  finalPrice: optional(z.number()),
  /** What the catalogue says of the plan. */
  basicPlan: optional(BasicCameraPlanModel),
  /** Videos bought on top. */
  additionalTransmissions: optional(whole),
  delayedAppliedPromoCodes: listOf(DelayedPromoCodes, 'delayed promo codes'),
})
export type CameraPlanModel = z.infer<typeof CameraPlanModel>

export const transmissionFor = (plan: Pick<ListedPlanModel, 'transmissionInfo'>, counter: TransmissionCounterType) =>
  plan.transmissionInfo.find(info => info.counterName === counter)

/** Live view is bought for the device. Whether it runs at present is told by `liveViewEnabled`. */
export function hasLiveViewFeature(plan: CameraPlanModel | undefined): boolean {
  const feature = liveViewFeature(plan?.basicPlan)
  return feature !== undefined && plan?.featureExtensionSubscription.includes(feature.featureId) === true
}

export const liveViewSecondsLeftOf = (plan: CameraPlanModel): number =>
  Math.max(0, (plan.liveViewDuration ?? 0) - (plan.liveViewDurationUsed ?? 0))

/** What a month, or a year, costs without VAT. */
export function priceForPeriod({ basicPlan, finalPrice, cameraPlan }: CameraPlanModel): number | undefined {
  const bundle = basicPlan?.bundleInfo?.bundlePrice
  const monthly = bundle && finalPrice === 0 ? bundle.price : finalPrice
  return monthly === undefined ? undefined : monthly * (cameraPlan?.duration || 1)
}

/** The price entry of the catalogue that the device pays by. */
export const presentPrice = ({ basicPlan, cameraPlan }: CameraPlanModel, category: string) =>
  pricesFor(basicPlan, cameraPlan?.duration, category)[0]

export const isTiered = (plan: CameraPlanModel | undefined, category: string): boolean =>
  hasTierPricing(plan?.basicPlan, plan?.cameraPlan?.duration, category)
