import * as z from 'zod/mini'
import { timeSpan } from '../camera/time_span'
import { listOf, optional, whole, wireEnum } from '../json'

// The catalogue: what a device can be put on. Prices are for one month, also those of a year; durations are months.

/** What a month's price consists of. The rate is in percent. */
export const VatPriceInfoModel = z.object({
  netAmount: z.number(),
  vatRate: z.number(),
  vatAmount: z.number(),
  grossAmount: z.number(),
})
export type VatPriceInfoModel = z.infer<typeof VatPriceInfoModel>

export const FirmwareCompatibilities = z.object({ deviceType: z.string(), minFirmwareVersion: z.string() })
export type FirmwareCompatibilities = z.infer<typeof FirmwareCompatibilities>

/** Something on top of a plan: live view, or more minutes of it. */
export const PlanFeatureModel = z.object({
  featureId: whole,
  name: z.string(),
  displayName: optional(z.string()),
  price: z.number(),
  vatPriceInfo: optional(VatPriceInfoModel),
  /** Seconds of live view. */
  duration: timeSpan,
  firmwareCompatibilities: optional(z.array(FirmwareCompatibilities)),
})
export type PlanFeatureModel = z.infer<typeof PlanFeatureModel>

/** What the user's first, second, third camera on a plan costs. */
export const PlanTierModel = z.object({ cameraTier: whole, price: z.number() })
export type PlanTierModel = z.infer<typeof PlanTierModel>

export const PlanTransition = wireEnum({ downgrade: 'Downgrade', update: 'Update', unknown: 'unknown' })
export type PlanTransition = (typeof PlanTransition.members)[number]

export const PlanTransitionModel = z.object({
  subscriptionId: whole,
  duration: optional(whole),
  transition: PlanTransition.or('unknown'),
})
export type PlanTransitionModel = z.infer<typeof PlanTransitionModel>

/** What a plan costs for one duration and some kinds of devices. */
export const PlanPriceModel = z.object({
  duration: optional(whole),
  price: z.number(),
  vatPriceInfo: optional(VatPriceInfoModel),
  /** Of single items beyond the plan's limits. */
  hdPhotoPrice: optional(z.number()),
  hdVideoPrice: optional(z.number()),
  photoOnDemandPrice: optional(z.number()),
  videoOnDemandPrice: optional(z.number()),
  hdPhotoVatPriceInfo: optional(VatPriceInfoModel),
  hdVideoVatPriceInfo: optional(VatPriceInfoModel),
  photoOnDemandVatPriceInfo: optional(VatPriceInfoModel),
  videoOnDemandVatPriceInfo: optional(VatPriceInfoModel),
  /** Categories of devices that the price holds for. */
  deviceSubscriptionType: z.array(z.string()),
  /** What the plan can be changed into. */
  transitions: optional(listOf(PlanTransitionModel, 'plan transition')),
  tiers: optional(listOf(PlanTierModel, 'price tier')),
  /** For one more device in a bundle. */
  isAdditionalCameraPrice: optional(z.boolean()),
  /** The one to offer first. */
  isDefault: optional(z.boolean()),
})
export type PlanPriceModel = z.infer<typeof PlanPriceModel>

export const BundlePriceModel = z.object({
  duration: optional(whole),
  /** How many devices the price is for. */
  basicCountOfCameraSubscriptionInBundle: whole,
  price: z.number(),
})

/** A plan that several devices share. */
export const BundleInfoModel = z.object({
  isBundleAvailable: optional(z.boolean()),
  /** How many of the user's devices are in it already. */
  numberDevicesInBundle: optional(whole),
  numberDevicesInGeneralBundle: optional(whole),
  bundlePrice: optional(BundlePriceModel),
})
export type BundleInfoModel = z.infer<typeof BundleInfoModel>

/** One plan of the catalogue. Without a limit it is unlimited; −1 stands for what it doesn't offer. */
export const BasicCameraPlanModel = z.object({
  id: whole,
  /** The cloud's own, by which some plans are told apart. */
  name: z.string(),
  displayName: z.string(),
  currencyCode: optional(z.string()),
  basicImageLimit: optional(whole),
  basicVideoLimit: optional(whole),
  basicHDPhotoLimit: optional(whole),
  basicHDVideoLimit: optional(whole),
  basicPhotoOnDemandLimit: optional(whole),
  basicVideoOnDemandLimit: optional(whole),
  features: listOf(PlanFeatureModel, 'plan feature'),
  prices: listOf(PlanPriceModel, 'plan price'),
  /** The plan that goes on in its place. Such a plan isn't offered any more. */
  prolongationId: optional(whole),
  bundleInfo: optional(BundleInfoModel),
})
export type BasicCameraPlanModel = z.infer<typeof BasicCameraPlanModel>

const liveViewFeatureId = 2
const liveViewRenewalFeatureId = 3

type WithFeatures = Pick<BasicCameraPlanModel, 'features'> | undefined

const featureOf = (plan: WithFeatures, id: number): PlanFeatureModel | undefined =>
  plan?.features.find(({ featureId }) => featureId === id)

export const liveViewFeature = (plan: WithFeatures) => featureOf(plan, liveViewFeatureId)

/** More minutes for who has used them up. */
export const liveViewRenewalFeature = (plan: WithFeatures) => featureOf(plan, liveViewRenewalFeatureId)

/** Prices apply to kinds of devices: one for the duration alone may be another device's. */
export const pricesFor = (
  plan: BasicCameraPlanModel | undefined,
  months: number | undefined,
  category: string,
): readonly PlanPriceModel[] =>
  plan?.prices.filter(price => price.duration === months && price.deviceSubscriptionType.includes(category)) ?? []

/** Each further device on such a plan costs less, so that a change of one changes the price of the others. */
export const hasTierPricing = (plan: BasicCameraPlanModel | undefined, months: number | undefined, category: string) =>
  (pricesFor(plan, months, category)[0]?.tiers?.length ?? 0) > 0
