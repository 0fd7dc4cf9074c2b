import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createOptionalSchema,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import { BasicCameraPlanModel, hasTierPricing, liveViewFeature, pricesFor } from '../plans/basic_camera_plan_model'
import { CardModel } from '../plans/payment_card_model'
import { DelayedPromoCodes } from '../plans/promo_codes_for_later_charges'
import { TransmissionCounterType } from './photo_and_video_counters'
import { timeSpanSchema } from './time_span'

export const SubscriptionStatus = defineServerEnum({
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

/** Used and remaining items of one type, such as photos. Without `leftLimit`, they are unlimited. */
const TransmissionInfoModel = z.object({
  counterName: TransmissionCounterType.or('unknown'),
  used: createOptionalSchema(roundedDownNumberSchema),
  leftLimit: createOptionalSchema(roundedDownNumberSchema),
})

/**
 * A device's subscription. Dates are in milliseconds since 1970. `nextBillingDate` and `expirationDate` are whole
 * days, stored as midnight in UTC.
 */
export const CameraPlanInfoModel = z.object({
  id: createOptionalSchema(roundedDownNumberSchema),
  status: SubscriptionStatus.or('unknown'),
  physicalDeviceIdentifier: createOptionalSchema(z.string()),
  basicSubscriptionId: createOptionalSchema(roundedDownNumberSchema),
  /** Length of the billing period in months. */
  duration: createOptionalSchema(roundedDownNumberSchema),
  /** Exact time when the subscription started or, while it's paused, when it resumes. */
  subscriptionUnixDatetime: createOptionalSchema(roundedDownNumberSchema),
  expirationDate: createOptionalSchema(roundedDownNumberSchema),
  resumeOnDate: createOptionalSchema(roundedDownNumberSchema),
  nextBillingDate: createOptionalSchema(roundedDownNumberSchema),
  /** ID of the plan that the device switches to after the current billing period. */
  prolongationBasicSubscriptionId: createOptionalSchema(roundedDownNumberSchema),
  prolongationDuration: createOptionalSchema(roundedDownNumberSchema),
  /** The payment card that is charged for the subscription. */
  cardInfo: createOptionalSchema(CardModel),
  daysTillLimitReset: createOptionalSchema(roundedDownNumberSchema),
  daysRemaining: createOptionalSchema(roundedDownNumberSchema),
})
export type CameraPlanInfoModel = z.infer<typeof CameraPlanInfoModel>

const shownOnCards = {
  cameraPlan: createOptionalSchema(CameraPlanInfoModel),
  transmissionInfo: createLenientListSchema(TransmissionInfoModel, 'plan counter'),
  /** IDs of additional features of the device. */
  featureExtensionSubscription: z.pipe(
    createOptionalSchema(z.array(roundedDownNumberSchema)),
    z.transform(ids => ids ?? []),
  ),
  liveViewEnabled: createOptionalSchema(z.boolean()),
  /** Live view time in seconds, like the next two durations. */
  liveViewDuration: timeSpanSchema,
  liveViewDurationUsed: timeSpanSchema,
  freeLiveViewRemainingTime: timeSpanSchema,
}

/**
 * The part of a device's plan that the list of devices shows. Leaves out most prices, since parsing them for sixty
 * devices would block an old phone.
 */
export const CameraPlanSummaryModel = z.object({
  ...shownOnCards,
  basicPlan: createOptionalSchema(z.pick(BasicCameraPlanModel, { id: true, name: true, features: true })),
})
export type CameraPlanSummaryModel = z.infer<typeof CameraPlanSummaryModel>

export const CameraPlanModel = z.object({
  ...shownOnCards,
  currencyCode: createOptionalSchema(z.string()),
  /** Price that is charged for the device per month. */
  finalPrice: createOptionalSchema(z.number()),
  /** The plan's entry in the catalog, with its features and limits. */
  basicPlan: createOptionalSchema(BasicCameraPlanModel),
  /** Additional videos that were bought. */
  additionalTransmissions: createOptionalSchema(roundedDownNumberSchema),
  delayedAppliedPromoCodes: createLenientListSchema(DelayedPromoCodes, 'delayed promo codes'),
})
export type CameraPlanModel = z.infer<typeof CameraPlanModel>

export const transmissionFor = (
  plan: Pick<CameraPlanSummaryModel, 'transmissionInfo'>,
  counter: TransmissionCounterType,
) => plan.transmissionInfo.find(info => info.counterName === counter)

/** Whether live view was bought for the device. `liveViewEnabled` tells whether it can be used now. */
export function hasLiveViewFeature(plan: CameraPlanModel | undefined): boolean {
  const feature = liveViewFeature(plan?.basicPlan)
  return feature !== undefined && plan?.featureExtensionSubscription.includes(feature.featureId) === true
}

export const getPlanLiveViewSecondsLeft = (plan: CameraPlanModel): number =>
  Math.max(0, (plan.liveViewDuration ?? 0) - (plan.liveViewDurationUsed ?? 0))

/**
 * Whether the device can use its plan now. It can't while the plan is paused or unpaid, so more photos, videos or minutes
 * would be useless.
 */
export function isPlanUsable(plan: Pick<CameraPlanSummaryModel, 'cameraPlan'> | undefined): boolean {
  const status = plan?.cameraPlan?.status
  return status !== undefined && status !== 'reactivation' && status !== 'activeNotPaid'
}

/** The price that the device shares with others. Undefined if the device has a price of its own. */
export const getSharedBundlePrice = ({ basicPlan, finalPrice }: CameraPlanModel) =>
  finalPrice === 0 ? basicPlan?.bundleInfo?.bundlePrice : undefined

/** Price for one billing period, without VAT. For devices that share the price of a bundle, it's that price. */
export function priceForPeriod(plan: CameraPlanModel): number | undefined {
  const { finalPrice, cameraPlan } = plan
  const monthly = getSharedBundlePrice(plan)?.price ?? finalPrice
  return monthly === undefined ? undefined : monthly * (cameraPlan?.duration || 1)
}

export const getPlanCatalogPrice = ({ basicPlan, cameraPlan }: CameraPlanModel, category: string) =>
  pricesFor(basicPlan, cameraPlan?.duration, category)[0]

export const hasMultiDeviceDiscount = (plan: CameraPlanModel | undefined, category: string): boolean =>
  hasTierPricing(plan?.basicPlan, plan?.cameraPlan?.duration, category)
