import * as z from 'zod/mini'
import { timeSpanSchema } from '../camera/time_span'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'

// Catalog of available plans. Prices are per month, also for yearly billing. Durations are in months.

/** A monthly price without VAT, its VAT, and the price including VAT. `vatRate` is in percent. */
export const VatPriceInfoModel = z.object({
  netAmount: z.number(),
  vatRate: z.number(),
  vatAmount: z.number(),
  grossAmount: z.number(),
})
export type VatPriceInfoModel = z.infer<typeof VatPriceInfoModel>

const FirmwareCompatibilities = z.object({ deviceType: z.string(), minFirmwareVersion: z.string() })

/** Optional feature of a plan: live view, or additional live view minutes. */
export const PlanFeatureModel = z.object({
  featureId: roundedDownNumberSchema,
  name: z.string(),
  displayName: createOptionalSchema(z.string()),
  price: z.number(),
  vatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  /** Seconds of live view. */
  duration: timeSpanSchema,
  firmwareCompatibilities: createOptionalSchema(z.array(FirmwareCompatibilities)),
})
export type PlanFeatureModel = z.infer<typeof PlanFeatureModel>

/** Price of the user's first, second, third … camera on a plan. */
const PlanTierModel = z.object({ cameraTier: roundedDownNumberSchema, price: z.number() })

const PlanTransition = defineServerEnum({ downgrade: 'Downgrade', update: 'Update', unknown: 'unknown' })

export const PlanTransitionModel = z.object({
  subscriptionId: roundedDownNumberSchema,
  duration: createOptionalSchema(roundedDownNumberSchema),
  transition: PlanTransition.or('unknown'),
})
export type PlanTransitionModel = z.infer<typeof PlanTransitionModel>

/** Price of a plan for one billing period and some types of devices. */
export const PlanPriceModel = z.object({
  duration: createOptionalSchema(roundedDownNumberSchema),
  price: z.number(),
  vatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  /** Prices of single items beyond the plan's limits. */
  hdPhotoPrice: createOptionalSchema(z.number()),
  hdVideoPrice: createOptionalSchema(z.number()),
  photoOnDemandPrice: createOptionalSchema(z.number()),
  videoOnDemandPrice: createOptionalSchema(z.number()),
  hdPhotoVatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  hdVideoVatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  photoOnDemandVatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  videoOnDemandVatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  /** Categories of devices that the price applies to. */
  deviceSubscriptionType: z.array(z.string()),
  /** Plans that the user can switch to. */
  transitions: createOptionalSchema(createLenientListSchema(PlanTransitionModel, 'plan transition')),
  tiers: createOptionalSchema(createLenientListSchema(PlanTierModel, 'price tier')),
  /** Whether this is the price of an additional device in a bundle. */
  isAdditionalCameraPrice: createOptionalSchema(z.boolean()),
  /** Whether to preselect this plan. */
  isDefault: createOptionalSchema(z.boolean()),
})
export type PlanPriceModel = z.infer<typeof PlanPriceModel>

const BundlePriceModel = z.object({
  duration: createOptionalSchema(roundedDownNumberSchema),
  /** Number of devices included in the price. */
  basicCountOfCameraSubscriptionInBundle: roundedDownNumberSchema,
  price: z.number(),
})

/** A bundle: one plan for several devices. */
const BundleInfoModel = z.object({
  isBundleAvailable: createOptionalSchema(z.boolean()),
  /** Number of the user's devices that are in the bundle already. */
  numberDevicesInBundle: createSchemaWithFallback(roundedDownNumberSchema, 0),
  numberDevicesInGeneralBundle: createSchemaWithFallback(roundedDownNumberSchema, 0),
  bundlePrice: createOptionalSchema(BundlePriceModel),
})

/** A plan of the catalog. Its limits are undefined if unlimited, and −1 if the plan doesn't include the feature. */
export const BasicCameraPlanModel = z.object({
  id: roundedDownNumberSchema,
  /** Internal name, by which the app recognizes a discontinued plan. */
  name: z.string(),
  displayName: z.string(),
  currencyCode: createOptionalSchema(z.string()),
  basicImageLimit: createOptionalSchema(roundedDownNumberSchema),
  basicVideoLimit: createOptionalSchema(roundedDownNumberSchema),
  basicHDPhotoLimit: createOptionalSchema(roundedDownNumberSchema),
  basicHDVideoLimit: createOptionalSchema(roundedDownNumberSchema),
  basicPhotoOnDemandLimit: createOptionalSchema(roundedDownNumberSchema),
  basicVideoOnDemandLimit: createOptionalSchema(roundedDownNumberSchema),
  features: createLenientListSchema(PlanFeatureModel, 'plan feature'),
  prices: createLenientListSchema(PlanPriceModel, 'plan price'),
  /** The plan that replaces this one. Only set for plans that aren't offered anymore. */
  prolongationId: createOptionalSchema(roundedDownNumberSchema),
  bundleInfo: createOptionalSchema(BundleInfoModel),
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

/**
 * Whether additional devices on the plan cost less. Then changing one device's plan changes the prices of the others.
 */
export const hasTierPricing = (plan: BasicCameraPlanModel | undefined, months: number | undefined, category: string) =>
  (pricesFor(plan, months, category)[0]?.tiers?.length ?? 0) > 0
