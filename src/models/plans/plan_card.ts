import { AppConfig } from '../../kernel/app_config'
import {
  type BasicCameraPlanModel,
  liveViewFeature,
  type PlanFeatureModel,
  type PlanPriceModel,
  pricesFor,
} from './basic_plan_model'

export type PlanDuration = 'monthly' | 'annual'

export const monthsOf = { monthly: 1, annual: 12 } as const satisfies Record<PlanDuration, number>

export const durationOf = (months: number | undefined): PlanDuration | undefined =>
  months === 1 ? 'monthly' : months === 12 ? 'annual' : undefined

/** One plan at one duration for one kind of device: what users choose among, and what a purchase is about. */
export interface PlanCardModel {
  /** The plan's in the catalogue. */
  readonly id: number
  readonly duration: PlanDuration
  readonly displayName: string
  readonly currencyCode: string
  /** Of a whole month or year, without VAT. */
  readonly price: number
  /** What a year costs less than twelve months. */
  readonly annualSavings: number
  readonly isDefault: boolean
  /** Which of the user's cameras on this plan the device would be, where that makes a difference. */
  readonly cameraTier: number | undefined
  /** What the device pays by now, on the card of its present plan. */
  readonly currentPrice: number | undefined
  readonly plan: BasicCameraPlanModel
  readonly entry: PlanPriceModel
  /** Of one more device in a bundle. */
  readonly addCameraToBundlePrice: number | undefined
  readonly liveView: PlanFeatureModel | undefined
}

interface CardOptions {
  readonly cameraTier?: number | undefined
  readonly currentPrice?: number | undefined
}

/** Undefined when the plan has no price for that kind of device and duration. */
export function buildPlanCardModel(
  plan: BasicCameraPlanModel,
  category: string,
  months: number | undefined,
  { cameraTier, currentPrice }: CardOptions = {},
): PlanCardModel | undefined {
  const duration = durationOf(months)
  const monthly = pricesFor(plan, 1, category)
  const bundle = plan.bundleInfo
  const additional = bundle && monthly.find(({ isAdditionalCameraPrice }) => isAdditionalCameraPrice)
  const isFull =
    (bundle?.numberDevicesInBundle ?? 0) >= (bundle?.bundlePrice?.basicCountOfCameraSubscriptionInBundle ?? 1)
  const regular = bundle ? monthly.find(({ isAdditionalCameraPrice }) => !isAdditionalCameraPrice) : monthly[0]
  const entry = duration === 'annual' ? pricesFor(plan, 12, category)[0] : additional && isFull ? additional : regular
  if (!duration || !entry) return undefined
  const yearAsMonths = 12 * (monthly[0]?.price ?? 0)
  const price = monthsOf[duration] * entry.price
  return {
    id: plan.id,
    duration,
    displayName: plan.displayName,
    currencyCode: plan.currencyCode ?? AppConfig.currency,
    // Who begins a bundle pays for all of it.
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

/** Plan by plan as in the catalogue. One that another goes on for isn't offered any more. */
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

/** Plans that get cheaper with each camera come first, bundles last; within these the dearer one. */
export function comparePlanCards(one: PlanCardModel, other: PlanCardModel): number {
  return groupOf(other) - groupOf(one) || other.price - one.price
}

const groupOf = ({ plan, entry }: PlanCardModel): number => (plan.bundleInfo ? 0 : entry.tiers?.length ? 2 : 1)

type CardKey = Pick<PlanCardModel, 'id' | 'duration'>

export const isSameCard = (one: CardKey | undefined, other: CardKey | undefined): boolean =>
  one !== undefined && one.id === other?.id && one.duration === other.duration

/** What the user pays for a whole month or year, VAT included. */
export const displayPrice = ({ entry, duration, currentPrice, price }: PlanCardModel): number =>
  withVat(currentPrice ?? price, monthsOf[duration], entry)

/**
 * What some months cost with VAT. It is told for a month of what the next device would pay, to the cent; this device and a
 * new bundle may have prices of their own.
 */
export function withVat(price: number, months: number, entry: PlanPriceModel): number {
  const gross = entry.vatPriceInfo?.grossAmount
  return gross !== undefined && price === entry.price * months ? gross * months : price * vatFactor(entry)
}

/** How much of an amount is VAT. */
export const includedVat = (amount: number, vatRate: number | undefined): number | undefined =>
  vatRate ? (amount * vatRate) / (100 + vatRate) : undefined

export const vatAmountOf = (card: PlanCardModel): number | undefined =>
  includedVat(displayPrice(card), card.entry.vatPriceInfo?.vatRate)

/** From a price without VAT to one with it. */
export const vatFactor = ({ vatPriceInfo }: Pick<PlanPriceModel, 'vatPriceInfo'>): number =>
  1 + (vatPriceInfo?.vatRate ?? 0) / 100

export const featurePrice = ({ price, vatPriceInfo }: PlanFeatureModel): number => vatPriceInfo?.grossAmount ?? price
