import * as z from 'zod/mini'
import { timeSpan } from '../camera/time_span'
import { listOf, optional, whole, wireEnum } from '../json'

// Catalog of available plans. Prices are per month, also for yearly billing. Durations are in months.

/** Parts of a monthly price. The rate is in percent. */
export const VatPriceInfoModel = z.object({
  netAmount: z.number(),
  vatRate: z.number(),
  vatAmount: z.number(),
  grossAmount: z.number(),
})
export type VatPriceInfoModel = z.infer<typeof VatPriceInfoModel>

const FirmwareCompatibilities = z.object({ deviceType: z.string(), minFirmwareVersion: z.string() })

/** Optional feature of a plan: live view, or additional minutes. */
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

/** Price of the user's first, second, third … camera on a plan. */
const PlanTierModel = z.object({ cameraTier: whole, price: z.number() })

const PlanTransition = wireEnum({ downgrade: 'Downgrade', update: 'Update', unknown: 'unknown' })

export const PlanTransitionModel = z.object({
  subscriptionId: whole,
  duration: optional(whole),
  transition: PlanTransition.or('unknown'),
})
export type PlanTransitionModel = z.infer<typeof PlanTransitionModel>

/** Price of a plan for one billing period and some types of devices. */
export const PlanPriceModel = z.object({
  duration: optional(whole),
  price: z.number(),
  vatPriceInfo: optional(VatPriceInfoModel),
  /** Prices of single items beyond the plan's limits. */
  hdPhotoPrice: optional(z.number()),
  hdVideoPrice: optional(z.number()),
  photoOnDemandPrice: optional(z.number()),
  videoOnDemandPrice: optional(z.number()),
  hdPhotoVatPriceInfo: optional(VatPriceInfoModel),
  hdVideoVatPriceInfo: optional(VatPriceInfoModel),
  photoOnDemandVatPriceInfo: optional(VatPriceInfoModel),
  videoOnDemandVatPriceInfo: optional(VatPriceInfoModel),
  /** Categories of devices that the price applies to. */
  deviceSubscriptionType: z.array(z.string()),
  /** Plans that the user can switch to. */
  transitions: optional(listOf(PlanTransitionModel, 'plan transition')),
  tiers: optional(listOf(PlanTierModel, 'price tier')),
  /** Whether this is the price of an additional device in a bundle. */
  isAdditionalCameraPrice: optional(z.boolean()),
  /** Whether to preselect this plan. */
  isDefault: optional(z.boolean()),
})
export type PlanPriceModel = z.infer<typeof PlanPriceModel>

const BundlePriceModel = z.object({
  duration: optional(whole),
  /** Number of devices included in the price. */
  basicCountOfCameraSubscriptionInBundle: whole,
  price: z.number(),
})

/** A bundle: one plan for several devices. */
const BundleInfoModel = z.object({
  isBundleAvailable: optional(z.boolean()),
  /** Number of the user's devices that are in the bundle already. */
  numberDevicesInBundle: optional(whole),
  numberDevicesInGeneralBundle: optional(whole),
  bundlePrice: optional(BundlePriceModel),
})

/** A plan of the catalog. A missing limit means unlimited, −1 that the plan doesn't include it. */
export const BasicCameraPlanModel = z.object({
  id: whole,
  /** Internal name, which identifies some plans. */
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
  /** The plan that replaces this one. Only set for plans that aren't offered anymore. */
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

/** The feature for additional live view minutes. */
export const liveViewRenewalFeature = (plan: WithFeatures) => featureOf(plan, liveViewRenewalFeatureId)

/** Prices for a billing period that apply to this category of device. */
export const pricesFor = (
  plan: BasicCameraPlanModel | undefined,
  months: number | undefined,
  category: string,
): readonly PlanPriceModel[] =>
  plan?.prices.filter(price => price.duration === months && price.deviceSubscriptionType.includes(category)) ?? []

/** Whether additional devices on the plan cost less. Then changing one device's plan changes the prices of the others. */
export const hasTierPricing = (plan: BasicCameraPlanModel | undefined, months: number | undefined, category: string) =>
  (pricesFor(plan, months, category)[0]?.tiers?.length ?? 0) > 0
