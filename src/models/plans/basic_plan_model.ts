import * as z from 'zod/mini'
import { timeSpanSchema } from '../camera/time_span'
import { defineServerEnum, listSchema, optionalSchema, wholeNumberSchema } from '../json_schemas'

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
  featureId: wholeNumberSchema,
  name: z.string(),
  displayName: optionalSchema(z.string()),
  price: z.number(),
  vatPriceInfo: optionalSchema(VatPriceInfoModel),
  /** Seconds of live view. */
  duration: timeSpanSchema,
  firmwareCompatibilities: optionalSchema(z.array(FirmwareCompatibilities)),
})
export type PlanFeatureModel = z.infer<typeof PlanFeatureModel>

/** Price of the user's first, second, third … camera on a plan. */
const PlanTierModel = z.object({ cameraTier: wholeNumberSchema, price: z.number() })

const PlanTransition = defineServerEnum({ downgrade: 'Downgrade', update: 'Update', unknown: 'unknown' })

export const PlanTransitionModel = z.object({
  subscriptionId: wholeNumberSchema,
  duration: optionalSchema(wholeNumberSchema),
  transition: PlanTransition.or('unknown'),
})
export type PlanTransitionModel = z.infer<typeof PlanTransitionModel>

/** Price of a plan for one billing period and some types of devices. */
export const PlanPriceModel = z.object({
  duration: optionalSchema(wholeNumberSchema),
  price: z.number(),
  vatPriceInfo: optionalSchema(VatPriceInfoModel),
  /** Prices of single items beyond the plan's limits. */
  hdPhotoPrice: optionalSchema(z.number()),
  hdVideoPrice: optionalSchema(z.number()),
  photoOnDemandPrice: optionalSchema(z.number()),
  videoOnDemandPrice: optionalSchema(z.number()),
  hdPhotoVatPriceInfo: optionalSchema(VatPriceInfoModel),
  hdVideoVatPriceInfo: optionalSchema(VatPriceInfoModel),
  photoOnDemandVatPriceInfo: optionalSchema(VatPriceInfoModel),
  videoOnDemandVatPriceInfo: optionalSchema(VatPriceInfoModel),
  /** Categories of devices that the price applies to. */
  deviceSubscriptionType: z.array(z.string()),
  /** Plans that the user can switch to. */
  transitions: optionalSchema(listSchema(PlanTransitionModel, 'plan transition')),
  tiers: optionalSchema(listSchema(PlanTierModel, 'price tier')),
  /** Whether this is the price of an additional device in a bundle. */
  isAdditionalCameraPrice: optionalSchema(z.boolean()),
  /** Whether to preselect this plan. */
  isDefault: optionalSchema(z.boolean()),
})
export type PlanPriceModel = z.infer<typeof PlanPriceModel>

const BundlePriceModel = z.object({
  duration: optionalSchema(wholeNumberSchema),
  /** Number of devices included in the price. */
  basicCountOfCameraSubscriptionInBundle: wholeNumberSchema,
  price: z.number(),
})

/** A bundle: one plan for several devices. */
const BundleInfoModel = z.object({
  isBundleAvailable: optionalSchema(z.boolean()),
  /** Number of the user's devices that are in the bundle already. */
  numberDevicesInBundle: optionalSchema(wholeNumberSchema),
  numberDevicesInGeneralBundle: optionalSchema(wholeNumberSchema),
  bundlePrice: optionalSchema(BundlePriceModel),
})

/** A plan of the catalog. A missing limit means unlimited, −1 that the plan doesn't include it. */
export const BasicCameraPlanModel = z.object({
  id: wholeNumberSchema,
  /** Internal name, which identifies some plans. */
  name: z.string(),
  displayName: z.string(),
  currencyCode: optionalSchema(z.string()),
  basicImageLimit: optionalSchema(wholeNumberSchema),
  basicVideoLimit: optionalSchema(wholeNumberSchema),
  basicHDPhotoLimit: optionalSchema(wholeNumberSchema),
  basicHDVideoLimit: optionalSchema(wholeNumberSchema),
  basicPhotoOnDemandLimit: optionalSchema(wholeNumberSchema),
  basicVideoOnDemandLimit: optionalSchema(wholeNumberSchema),
  features: listSchema(PlanFeatureModel, 'plan feature'),
  prices: listSchema(PlanPriceModel, 'plan price'),
  /** The plan that replaces this one. Only set for plans that aren't offered anymore. */
  prolongationId: optionalSchema(wholeNumberSchema),
  bundleInfo: optionalSchema(BundleInfoModel),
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
