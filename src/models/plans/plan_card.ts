import { AppConfig } from '../../kernel/app_config'
import {
  type BasicCameraPlanModel,
  liveViewFeature,
  type PlanFeatureModel,
  type PlanPriceModel,
  pricesFor,
} from './basic_camera_plan_model'

export type PlanDuration = 'monthly' | 'annual'

export const monthsByPlanDuration = { monthly: 1, annual: 12 } as const satisfies Record<PlanDuration, number>

export const convertMonthsToPlanDuration = (months: number | undefined): PlanDuration | undefined =>
  months === 1 ? 'monthly' : months === 12 ? 'annual' : undefined

/** A plan with one billing period for one type of device, as users choose and buy it. */
export interface PlanCardModel {
  /** ID of the plan in the catalog. */
  readonly id: number
  readonly duration: PlanDuration
  readonly displayName: string
  readonly currencyCode: string
  /** Price of the billing period without VAT. */
  readonly price: number
  /** How much less a year costs with yearly billing than with monthly billing. 0 if this plan is billed monthly. */
  readonly annualSavings: number
  readonly isDefault: boolean
  /**
   * The position that the device would have among the user's cameras on this plan: 1, 2, 3 … Only set if the price
   * depends on it.
   */
  readonly cameraTier: number | undefined
  /** The price that is charged for the device now. Only set for its current plan. */
  readonly currentPrice: number | undefined
  readonly plan: BasicCameraPlanModel
  readonly entry: PlanPriceModel
  readonly addCameraToBundlePrice: number | undefined
  readonly liveView: PlanFeatureModel | undefined
}

interface CardOptions {
  readonly cameraTier?: number | undefined
  readonly currentPrice?: number | undefined
}

/** Creates the data that a plan's card shows. Undefined if the plan has no price for this device type and period. */
export function buildPlanCardModel(
  plan: BasicCameraPlanModel,
  category: string,
  months: number | undefined,
  { cameraTier, currentPrice }: CardOptions = {},
): PlanCardModel | undefined {
  const duration = convertMonthsToPlanDuration(months)
  const monthly = pricesFor(plan, 1, category)
  const bundle = plan.bundleInfo
  const additional = bundle && monthly.find(({ isAdditionalCameraPrice }) => isAdditionalCameraPrice)
  const isFull =
    (bundle?.numberDevicesInBundle ?? 0) >= (bundle?.bundlePrice?.basicCountOfCameraSubscriptionInBundle ?? 1)
  const regular = bundle ? monthly.find(({ isAdditionalCameraPrice }) => !isAdditionalCameraPrice) : monthly[0]
  const entry = duration === 'annual' ? pricesFor(plan, 12, category)[0] : additional && isFull ? additional : regular
  if (!duration || !entry) return undefined
  const yearAsMonths = 12 * (monthly[0]?.price ?? 0)
  const price = monthsByPlanDuration[duration] * entry.price
  return {
    id: plan.id,
    duration,
    displayName: plan.displayName,
    currencyCode: plan.currencyCode ?? AppConfig.currency,
    // The first device of a bundle pays for the whole bundle.
    price: duration === 'monthly' && bundle?.numberDevicesInBundle === 0 ? (bundle.bundlePrice?.price ?? price) : price,
    annualSavings: duration === 'annual' && yearAsMonths > 0 ? yearAsMonths - price : 0,
    isDefault: duration === 'monthly' && entry.isDefault === true,
    cameraTier,
    currentPrice,
    plan,
    entry,
    addCameraToBundlePrice: duration === 'monthly' ? additional?.price : undefined,
    liveView: liveViewFeature(plan),
  }
}

/** Cards of all available plans, in the order of the catalog. Leaves out plans that were replaced by another. */
export function buildPlanCardList(
  plans: readonly BasicCameraPlanModel[],
  category: string,
  tierOf: (plan: BasicCameraPlanModel, months: number) => number | undefined = () => undefined,
): PlanCardModel[] {
  return plans.flatMap(plan => {
    if (plan.prolongationId !== undefined) return []
    const fitting = plan.prices.filter(({ deviceSubscriptionType }) => deviceSubscriptionType.includes(category))
    const durations = new Set(fitting.flatMap(({ duration }) => duration ?? []))
    return [...durations].flatMap(
      months => buildPlanCardModel(plan, category, months, { cameraTier: tierOf(plan, months) }) ?? [],
    )
  })
}

/**
 * Compares two plans for sorting. Plans that cost less for additional cameras come first, and bundles last. Within
 * these groups, the most expensive plan comes first.
 */
export function comparePlanCards(one: PlanCardModel, other: PlanCardModel): number {
  return groupOf(other) - groupOf(one) || other.price - one.price
}

const groupOf = ({ plan, entry }: PlanCardModel): number => (plan.bundleInfo ? 0 : entry.tiers?.length ? 2 : 1)

type CardKey = Pick<PlanCardModel, 'id' | 'duration'>

export const isSamePlanAndDuration = (one: CardKey | undefined, other: CardKey | undefined): boolean =>
  one !== undefined && one.id === other?.id && one.duration === other.duration

/** Price of a billing period including VAT. */
export const displayPrice = ({ entry, duration, currentPrice, price }: PlanCardModel): number =>
  calculatePriceWithVat(currentPrice ?? price, monthsByPlanDuration[duration], entry)

/**
 * Price of some months including VAT. The server's exact gross amount only applies to the catalog price. For other
 * prices, such as a new bundle's, VAT is computed.
 */
export function calculatePriceWithVat(price: number, months: number, entry: PlanPriceModel): number {
  const gross = entry.vatPriceInfo?.grossAmount
  return gross !== undefined && price === entry.price * months ? gross * months : price * getVatMultiplier(entry)
}

export const calculateIncludedVat = (amount: number, vatRate: number | undefined): number | undefined =>
  vatRate ? (amount * vatRate) / (100 + vatRate) : undefined

export const getPlanVatAmount = (card: PlanCardModel): number | undefined =>
  calculateIncludedVat(displayPrice(card), card.entry.vatPriceInfo?.vatRate)

export const getVatMultiplier = ({ vatPriceInfo }: Pick<PlanPriceModel, 'vatPriceInfo'>): number =>
  1 + (vatPriceInfo?.vatRate ?? 0) / 100

export const getPlanFeaturePrice = ({ price, vatPriceInfo }: PlanFeatureModel): number =>
  vatPriceInfo?.grossAmount ?? price
