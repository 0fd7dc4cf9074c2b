import { AppFailure } from '../../kernel/failure'
import { type CameraPlanModel, getPlanCatalogPrice, hasLiveViewFeature } from '../../models/camera/camera_plan_model'
import { liveViewFeature, type PlanFeatureModel, type PlanPriceModel } from '../../models/plans/basic_camera_plan_model'
import type {
  DevicePaymentDetailsModel,
  SubscriptionPaymentDetailModel,
  SubscriptionPaymentSummaryModel,
} from '../../models/plans/payment_models'
import {
  calculateIncludedVat,
  getPlanFeaturePrice,
  getVatMultiplier,
  type PlanCardModel,
} from '../../models/plans/plan_card'
import type { PromoCodeModel } from '../../models/plans/promo_code_model'
import { getBillingDateFromEpochMs, getTodayInUtc } from '../../utils/billing_dates'
import { isSameMoney } from '../../utils/money'
import { getBillingPeriodPrice, getPlanLimitResetDate, getPlanRenewalStatus } from './plan_price_and_status'

// Converts the server's price quotes into the price overview that users see before they pay. Charges include VAT.

type NextBillingPriceType = 'cameraPlan' | 'cameraPlanAndLiveView' | 'liveView'

export interface ReceiptData {
  readonly currencyCode?: string | undefined
  /** What is charged now. */
  readonly total: number
  readonly totalVatAmount?: number | undefined
  readonly vatRate?: number | undefined
  /** Discount by a promo code, and credit for the rest of the current plan; both positive. */
  readonly promoCodeAmount?: number | undefined
  readonly partialFeeDiscount?: number | undefined
  /** Whether `total` contains the plan's fee. Otherwise, the plan is charged later or doesn't change. */
  readonly isPlanChargedNow?: boolean
  readonly nextBillingDate?: Temporal.PlainDate | undefined
  readonly nextBillingAmount?: number | undefined
  readonly nextBillingPriceType?: NextBillingPriceType
  /** The plan's next charge. Live view may be charged earlier. */
  readonly planBillingDate?: Temporal.PlainDate | undefined
  readonly planBillingAmount?: number | undefined
  /** The plan's fee without live view. Only set if this fee is charged on a later date. */
  readonly scheduledFee?: number | undefined
  readonly scheduledFeeDate?: Temporal.PlainDate | undefined
  readonly promoCode?: string | undefined
  /** Price of each device in a bundle. */
  readonly devicePaymentDetails?: readonly DevicePaymentDetailsModel[] | undefined
  /** Devices that keep their live view in a bundle. Each costs `monthlyPrice`, which no other amount includes. */
  readonly liveViewInBundle?: { readonly devices: readonly string[]; readonly monthlyPrice: number } | undefined
  /** When live view is charged next, and its monthly price. */
  readonly featureNextTransactionDate?: Temporal.PlainDate | undefined
  readonly liveViewPrice?: number | undefined
  /** Number of live view minutes that the user buys. */
  readonly liveViewMinutes?: number | undefined
  /** The date on which the plan pauses, if a pause is planned. It ends live view, and unused minutes are lost. */
  readonly liveViewEndsOn?: Temporal.PlainDate | undefined
  readonly freeMonths: number
}

/** A later charge that the user agrees to with the purchase. */
interface UpcomingCharge {
  readonly type: NextBillingPriceType
  /** Undefined if the server doesn't say when the charge is due. */
  readonly date: Temporal.PlainDate | undefined
  readonly amount: number
  /** The part of `amount` that is for live view. Only set if the charge is for the plan, too. */
  readonly includedLiveView: number | undefined
}

/**
 * Upcoming charges, sorted by date, with one entry per date. If the next charge is only for live view, the plan's
 * next charge has an entry of its own.
 */
export function getUpcomingCharges(receipt: ReceiptData): readonly UpcomingCharge[] {
  const { nextBillingDate, nextBillingAmount, nextBillingPriceType: type = 'cameraPlan', liveViewPrice } = receipt
  const { planBillingDate, planBillingAmount, scheduledFeeDate, scheduledFee } = receipt
  const includedLiveView = type === 'cameraPlanAndLiveView' ? liveViewPrice : undefined
  const upcoming: UpcomingCharge[] =
    nextBillingAmount === undefined
      ? []
      : [{ type, date: nextBillingDate, amount: nextBillingAmount, includedLiveView }]
  const planCharges = [
    [scheduledFeeDate, scheduledFee],
    [type === 'liveView' ? planBillingDate : undefined, planBillingAmount],
  ] as const
  for (const [date, amount] of planCharges) {
    const isListed = upcoming.some(charge => charge.date && date?.equals(charge.date))
    if (date && amount !== undefined && !isListed)
      upcoming.push({ type: 'cameraPlan', date, amount, includedLiveView: undefined })
  }
  return upcoming.sort((one, other) =>
    one.date && other.date ? Temporal.PlainDate.compare(one.date, other.date) : Number(!one.date) - Number(!other.date),
  )
}

/**
 * Whether two receipts have the same charges, so that the user needn't agree again. Ignores dates, which shift as days
 * pass.
 */
export function areReceiptChargesEqual(shown: ReceiptData, current: ReceiptData): boolean {
  const [before, now] = [getUpcomingCharges(shown), getUpcomingCharges(current)]
  return (
    isSameMoney(shown.total, current.total) &&
    before.length === now.length &&
    before.every(({ type, amount }, at) => type === now[at]?.type && isSameMoney(amount, now[at].amount))
  )
}

export type ItemType = 'odPhoto' | 'odVideo' | 'hqPhoto' | 'hqVideo'

const itemPrices = {
  odPhoto: ['photoOnDemandPrice', 'photoOnDemandVatPriceInfo'],
  odVideo: ['videoOnDemandPrice', 'videoOnDemandVatPriceInfo'],
  hqPhoto: ['hdPhotoPrice', 'hdPhotoVatPriceInfo'],
  hqVideo: ['hdVideoPrice', 'hdVideoVatPriceInfo'],
} as const

interface ItemPrice {
  /** Price including VAT. */
  readonly total: number
  readonly vatAmount: number | undefined
}

/**
 * Returns the price of a photo or video that the plan doesn't include, or not anymore. Undefined if there is none. If
 * the server sends no VAT for the item, the plan's VAT rate applies.
 */
export function getItemPrice(entry: PlanPriceModel, item: ItemType): ItemPrice | undefined {
  const [plain, withVat] = itemPrices[item]
  const vat = entry[withVat]
  if (vat) return { total: vat.grossAmount, vatAmount: vat.vatAmount }
  const price = entry[plain]
  if (price === undefined) return undefined
  const total = price * getVatMultiplier(entry)
  return { total, vatAmount: calculateIncludedVat(total, entry.vatPriceInfo?.vatRate) }
}

/** Price of each video on demand, including VAT. Undefined if the plan includes some, or offers none. */
export const getVideoOnDemandPrice = ({ plan, entry }: PlanCardModel): number | undefined =>
  plan.basicVideoOnDemandLimit ? undefined : getItemPrice(entry, 'odVideo')?.total

/** Creates the price overview for an additional photo or video. Undefined if the plan has no price for one. */
export function createReceiptForExtraPhotoOrVideo(
  plan: CameraPlanModel | undefined,
  category: string,
  item: ItemType,
): ReceiptData | undefined {
  const entry = plan && getPlanCatalogPrice(plan, category)
  const price = entry && getItemPrice(entry, item)
  return price && { total: price.total, totalVatAmount: price.vatAmount, freeMonths: 0 }
}

const positive = (amount: number | undefined): number | undefined => (amount ? Math.abs(amount) : undefined)
const aboveZero = (amount: number | undefined): number | undefined =>
  amount !== undefined && amount > 0 ? amount : undefined

const isPlan = ({ subscriptionType }: SubscriptionPaymentDetailModel): boolean =>
  subscriptionType === 'cameraSubscription' || subscriptionType === 'cameraSubscriptionBundle'

/** Amount that is charged immediately. Throws if the response contains no price. */
function dueNow({ immediatelyPaymentAmount, details }: SubscriptionPaymentSummaryModel): number {
  if (immediatelyPaymentAmount !== undefined) return immediatelyPaymentAmount
  if (details.length === 0) throw new AppFailure('unreadable', 'The response contains no price')
  return details
    .filter(({ billingTrigger }) => billingTrigger === 'immediately')
    .reduce((sum, { amountVatPriceInfo, amount }) => sum + (amountVatPriceInfo?.grossAmount ?? amount), 0)
}

interface LiveViewCharge {
  readonly price: number
  /** The day on which the device's live view minutes are reset. */
  readonly date?: Temporal.PlainDate | undefined
}

/** Creates the price overview for a plan, a bundle or additional videos. */
export function createReceiptFromPaymentSummary(
  summary: SubscriptionPaymentSummaryModel,
  promoCode?: PromoCodeModel,
  liveView?: LiveViewCharge,
): ReceiptData {
  const plan = summary.details.find(isPlan)
  const feature = summary.details.find(({ subscriptionType }) => subscriptionType === 'cameraFeature')
  const common = {
    total: dueNow(summary),
    totalVatAmount: summary.immediatelyPaymentVatAmount,
    vatRate: summary.nextTransactionVatPriceInfo?.vatRate,
    partialFeeDiscount: positive(summary.partialFeeDiscount),
    featureNextTransactionDate: getBillingDateFromEpochMs(feature?.nextTransactionDate) ?? liveView?.date,
    liveViewPrice: liveView?.price,
    freeMonths: 0,
  }
  const isKnownTrigger = plan?.billingTrigger === 'immediately' || plan?.billingTrigger === 'date'
  if (!plan || !isKnownTrigger) return common
  const regular = regularCharge(summary, plan)
  return {
    ...common,
    ...nextCharge(summary, plan, liveView),
    planBillingDate: regular.date,
    planBillingAmount: regular.amount,
    promoCode: promoCode?.code,
    promoCodeAmount: promoCode && (promoCodeAmount(promoCode, summary, plan) ?? positive(summary.promoCodeDiscount)),
    devicePaymentDetails: plan.devicePaymentDetails,
    isPlanChargedNow: plan.billingTrigger === 'immediately',
    ...laterPlanFee(plan),
  }
}

/** Returns the plan's fee without live view, if it's charged on a later date. */
function laterPlanFee(plan: SubscriptionPaymentDetailModel): Partial<ReceiptData> {
  if (plan.billingTrigger === 'immediately') return {}
  const amount = plan.amountVatPriceInfo?.grossAmount ?? plan.amount
  const discount = plan.discountVatPriceInfo?.grossAmount ?? plan.discountAmount
  if (amount + discount === 0) return {}
  // `amount` already includes the discount if the discount is a positive number. A negative number still has to be
  // added, which lowers the fee.
  return {
    scheduledFee: Math.max(0, amount + Math.min(0, discount)),
    scheduledFeeDate: getBillingDateFromEpochMs(plan.date),
  }
}

/**
 * Returns the price overview for a plan change that removes live view. Corrects the server's amount for the next
 * charge, which may still include live view.
 */
export function createLiveViewRemovalReceipt(
  summary: SubscriptionPaymentSummaryModel,
  promoCode?: PromoCodeModel,
): ReceiptData {
  const receipt = createReceiptFromPaymentSummary(summary, promoCode)
  const { nextBillingAmount, nextBillingDate, scheduledFee, scheduledFeeDate, vatRate = 0 } = receipt
  const regular = aboveZero(summary.details.find(isPlan)?.regularAmount)
  const isFeeNext = scheduledFeeDate && nextBillingDate?.equals(scheduledFeeDate)
  const planAmount = isFeeNext ? scheduledFee : regular && regular * (1 + vatRate / 100)
  if (planAmount === undefined || nextBillingAmount === undefined) return receipt
  const amount = Math.min(planAmount, nextBillingAmount)
  return { ...receipt, nextBillingAmount: amount, planBillingAmount: amount }
}

interface RegularCharge {
  readonly amount: number | undefined
  readonly date: Temporal.PlainDate | undefined
}

const regularCharge = (
  summary: SubscriptionPaymentSummaryModel,
  plan: SubscriptionPaymentDetailModel,
): RegularCharge => ({
  amount: summary.nextTransaction ?? summary.nextTransactionVatPriceInfo?.grossAmount ?? aboveZero(plan.regularAmount),
  date: getBillingDateFromEpochMs(plan.nextTransactionDate ?? summary.nextTransactionDate ?? plan.date),
})

/** The sum of both prices. Undefined if the plan's price is unknown, since live view alone costs less. */
const addLiveViewPrice = (planPrice: number | undefined, liveViewPrice: number): number | undefined =>
  planPrice === undefined ? undefined : planPrice + liveViewPrice

function nextCharge(
  summary: SubscriptionPaymentSummaryModel,
  plan: SubscriptionPaymentDetailModel,
  liveView: LiveViewCharge | undefined,
) {
  const { amount, date } = regularCharge(summary, plan)
  if (!liveView)
    return { nextBillingPriceType: 'cameraPlan', nextBillingAmount: amount, nextBillingDate: date } as const
  const comesFirst = liveView.date && !(date && Temporal.PlainDate.compare(liveView.date, date) >= 0)
  if (comesFirst) {
    return {
      nextBillingPriceType: 'liveView',
      nextBillingAmount: liveView.price,
      nextBillingDate: liveView.date,
    } as const
  }
  return {
    nextBillingPriceType: 'cameraPlanAndLiveView',
    // The regular amount of a free plan is 0, which isn't a charge of its own.
    nextBillingAmount: summary.nextTransaction ?? addLiveViewPrice(amount ?? plan.regularAmount, liveView.price),
    nextBillingDate: date,
  } as const
}

/** Amount that the promo code saves. Undefined until the server has applied it. */
function promoCodeAmount(
  { code, benefit }: PromoCodeModel,
  summary: SubscriptionPaymentSummaryModel,
  plan: SubscriptionPaymentDetailModel,
): number | undefined {
  if (code === undefined || !plan.promoCodes?.includes(code)) return undefined
  const discount = aboveZero(plan.promoCodeDiscount)
  // For plans that are charged later, the server may not send the discount. But if the promo code makes the plan
  // free, the discount is known: it's the whole price of the plan.
  const isFree = benefit.benefitType === 'freeOfCharge'
  if (discount !== undefined || plan.billingTrigger === 'immediately' || !isFree) return discount
  return aboveZero(plan.regularAmount) ?? aboveZero(summary.nextTransaction)
}

/** Returns what it costs to add live view to an existing plan. */
export function createLiveViewReceipt(
  summary: SubscriptionPaymentSummaryModel,
  plan: CameraPlanModel,
  feature: PlanFeatureModel,
  category: string,
  freeCode?: PromoCodeModel,
): ReceiptData {
  // Adds VAT to the promo code's value, since the amount that it's deducted from includes VAT.
  const free = (freeCode?.lossValue ?? 0) * getVatMultiplier(feature)
  const total = Math.max(0, dueNow(summary) - free)
  // `feature` may be a package of extra live view minutes, which is charged only once. So calculate later charges
  // from the live view that the plan includes regularly.
  const regular = liveViewFeature(plan.basicPlan) ?? feature
  const renewal = getPlanRenewalStatus(plan)
  return {
    total,
    totalVatAmount: total > 0 ? summary.immediatelyPaymentVatAmount : undefined,
    promoCode: freeCode?.code,
    promoCodeAmount: positive(free),
    ...chargeAfterLiveView(plan, getPlanFeaturePrice(regular), category),
    liveViewPrice: getPlanFeaturePrice(regular),
    liveViewMinutes: Math.floor((feature.duration ?? 0) / 60),
    liveViewEndsOn: renewal.kind === 'pauses' ? renewal.day : undefined,
    freeMonths: 0,
  }
}

/** Creates the price overview for live view that is bought together with a plan change. */
export function createPlanReceiptWithAddedLiveView(
  summary: SubscriptionPaymentSummaryModel,
  currentPlan: CameraPlanModel | undefined,
  category: string,
  promoCode?: PromoCodeModel,
): ReceiptData {
  const liveViewDetail = summary.details.find(({ subscriptionType }) => subscriptionType === 'cameraFeature')
  const price =
    liveViewDetail &&
    (liveViewDetail.amountVatPriceInfo?.grossAmount ?? liveViewDetail.amount) +
      (liveViewDetail.discountVatPriceInfo?.grossAmount ?? liveViewDetail.discountAmount)
  const feature = liveViewFeature(currentPlan?.basicPlan)
  if (summary.details.some(isPlan) || !currentPlan || !feature) {
    // With an annual plan, live view is charged long before the plan, so the receipt needs a separate date for it.
    const date = getBillingDateFromEpochMs(liveViewDetail?.nextTransactionDate)
    return createReceiptFromPaymentSummary(summary, promoCode, price === undefined ? undefined : { price, date })
  }
  const isFree = promoCode?.benefit.benefitType === 'freeOfCharge' && promoCode.benefit.measure === 'months'
  return {
    ...createReceiptFromPaymentSummary(summary, promoCode),
    ...chargeAfterLiveView(currentPlan, getPlanFeaturePrice(feature), category),
    promoCode: promoCode?.code,
    liveViewPrice: getPlanFeaturePrice(feature),
    freeMonths: isFree ? Math.trunc(promoCode.benefit.value) : 0,
  }
}

/**
 * Receipt for a new plan with free live view in the first month. Later months are charged as usual, even if the
 * server's quote doesn't include them yet.
 */
export function createPlanReceiptWithFreeLiveView(
  summary: SubscriptionPaymentSummaryModel,
  { price, months }: { readonly price: number; readonly months: number },
  promoCode?: PromoCodeModel,
): ReceiptData {
  const date = months > 1 ? getTodayInUtc().add({ months: 1 }) : undefined
  const receipt = createReceiptFromPaymentSummary(summary, promoCode, { price, date })
  if (receipt.nextBillingPriceType !== 'cameraPlanAndLiveView') return receipt
  const { nextBillingAmount = 0, nextBillingDate, vatRate = 0 } = receipt
  const regular = summary.details.find(isPlan)?.regularAmount
  return {
    ...receipt,
    nextBillingAmount:
      regular === undefined ? undefined : Math.max(nextBillingAmount, regular * (1 + vatRate / 100) + price),
    featureNextTransactionDate: nextBillingDate,
  }
}

function chargeAfterLiveView(plan: CameraPlanModel, liveViewPrice: number, category: string): Partial<ReceiptData> {
  const date = getPlanLimitResetDate(plan)
  const endDate = getBillingDateFromEpochMs(plan.cameraPlan?.expirationDate)
  // Leave out the plan's next charge if the plan ends, pauses or changes by then: its current price doesn't apply
  // anymore.
  const continues = getPlanRenewalStatus(plan).kind === 'runs'
  const period = getBillingPeriodPrice(plan, category)
  const planCharge = continues ? { planBillingDate: endDate, planBillingAmount: period } : {}
  if (date && !(endDate && Temporal.PlainDate.compare(date, endDate) >= 0)) {
    return {
      ...planCharge,
      featureNextTransactionDate: date,
      nextBillingPriceType: 'liveView',
      nextBillingDate: date,
      nextBillingAmount: liveViewPrice,
    }
  }
  if (!continues) return {}
  return {
    ...planCharge,
    featureNextTransactionDate: endDate,
    nextBillingPriceType: 'cameraPlanAndLiveView',
    nextBillingDate: endDate,
    nextBillingAmount: addLiveViewPrice(period, liveViewPrice),
  }
}

/** Price and next charge of the device's live view if it continues with the next plan, else undefined. */
export function getLiveViewChargeAfterPlanChange(
  plan: CameraPlanModel | undefined,
  next: PlanFeatureModel | undefined,
) {
  if (!plan || !next || !hasLiveViewFeature(plan)) return undefined
  return { price: getPlanFeaturePrice(next), date: getPlanLimitResetDate(plan) }
}
