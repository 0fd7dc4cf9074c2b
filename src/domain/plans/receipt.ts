import { AppFailure } from '../../kernel/failure'
import { type CameraPlanModel, hasLiveViewFeature, presentPrice } from '../../models/camera/camera_plan_model'
import { liveViewFeature, type PlanFeatureModel } from '../../models/plans/basic_plan_model'
import type {
  DevicePaymentDetailsModel,
  SubscriptionPaymentDetailModel,
  SubscriptionPaymentSummaryModel,
} from '../../models/plans/payment_models'
import { featurePrice, vatFactor } from '../../models/plans/plan_card'
import type { PromoCodeModel } from '../../models/plans/promo_code_model'
import { billingDay, billingToday } from '../../utils/billing_days'
import { isSameMoney } from '../../utils/money'
import { courseOf, limitResetDay, periodPrice } from './plan_summary'

// From the cloud's answer about a price to what the user reads before paying. All amounts have their VAT in them.

/** What the next regular charge is for. */
type NextBillingPriceType = 'cameraPlan' | 'cameraPlanAndLiveView' | 'liveView'

export interface ReceiptData {
  /** One purchase has one currency: the plan's. */
  readonly currencyCode?: string | undefined
  /** What is charged now. */
  readonly total: number
  readonly totalVatAmount?: number | undefined
  readonly vatRate?: number | undefined
  /** What a code takes off, and what is left of the plan so far; positive. */
  readonly promoCodeAmount?: number | undefined
  readonly partialFeeDiscount?: number | undefined
  /** Of the plan alone, when it is charged now. */
  readonly proratedFee?: number | undefined
  readonly nextBillingDate?: Temporal.PlainDate | undefined
  readonly nextBillingAmount?: number | undefined
  readonly nextBillingPriceType?: NextBillingPriceType
  /** The plan's own next charge, which live view may come before. */
  readonly planBillingDate?: Temporal.PlainDate | undefined
  readonly planBillingAmount?: number | undefined
  /** Of the plan alone, when it is charged on a later day. */
  readonly scheduledFee?: number | undefined
  readonly scheduledFeeDate?: Temporal.PlainDate | undefined
  readonly promoCode?: string | undefined
  /** What each device of a bundle costs. */
  readonly devicePaymentDetails?: readonly DevicePaymentDetailsModel[] | undefined
  /** When live view is charged next, and what it costs a month. */
  readonly featureNextTransactionDate?: Temporal.PlainDate | undefined
  readonly liveViewPrice?: number | undefined
  /** How many minutes that is for. */
  readonly liveViewMinutes?: number | undefined
  readonly freeMonths: number
}

/** What is charged on a later day without another tap. */
interface ComingCharge {
  readonly type: NextBillingPriceType
  readonly date: Temporal.PlainDate
  readonly amount: number
}

/** The first charge of each thing that is paid for, by its day: live view may come long before the plan, and hide it. */
export function comingCharges(receipt: ReceiptData): readonly ComingCharge[] {
  const { nextBillingDate, nextBillingAmount, nextBillingPriceType: type = 'cameraPlan' } = receipt
  const { planBillingDate, planBillingAmount, scheduledFeeDate, scheduledFee } = receipt
  const charges: readonly (readonly [NextBillingPriceType, Temporal.PlainDate | undefined, number | undefined])[] = [
    [type, nextBillingDate, nextBillingAmount],
    ['cameraPlan', scheduledFeeDate, scheduledFee],
    ['cameraPlan', type === 'liveView' ? planBillingDate : undefined, planBillingAmount],
  ]
  const known: ComingCharge[] = []
  for (const [type, date, amount] of charges) {
    const isTold = known.some(charge => date?.equals(charge.date))
    if (date && amount !== undefined && !isTold) known.push({ type, date, amount })
  }
  return known.sort((one, other) => Temporal.PlainDate.compare(one.date, other.date))
}

/** Whether who has agreed to the one has agreed to the other. The days move on by themselves. */
export function isSamePrice(shown: ReceiptData, present: ReceiptData): boolean {
  const [before, now] = [comingCharges(shown), comingCharges(present)]
  return (
    isSameMoney(shown.total, present.total) &&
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

/** One photo or video beyond the plan. The plan itself says what it costs; undefined when it doesn't. */
export function itemReceipt(
  plan: CameraPlanModel | undefined,
  category: string,
  item: ItemType,
): ReceiptData | undefined {
  const price = plan && presentPrice(plan, category)
  const [plain, withVat] = itemPrices[item]
  const vat = price?.[withVat]
  const total = vat?.grossAmount ?? price?.[plain]
  return total === undefined ? undefined : { total, totalVatAmount: vat?.vatAmount, freeMonths: 0 }
}

const positive = (amount: number | undefined): number | undefined => (amount ? Math.abs(amount) : undefined)
const aboveZero = (amount: number | undefined): number | undefined =>
  amount !== undefined && amount > 0 ? amount : undefined

const isPlan = ({ subscriptionType }: SubscriptionPaymentDetailModel): boolean =>
  subscriptionType === 'cameraSubscription' || subscriptionType === 'cameraSubscriptionBundle'

/** What is charged at once. Nobody agrees to a price that isn't told. */
function dueNow({ immediatelyPaymentAmount, details }: SubscriptionPaymentSummaryModel): number {
  if (immediatelyPaymentAmount !== undefined) return immediatelyPaymentAmount
  if (details.length === 0) throw new AppFailure('unreadable', 'The answer tells no price')
  return details
    .filter(({ billingTrigger }) => billingTrigger === 'immediately')
    .reduce((sum, { amountVatPriceInfo, amount }) => sum + (amountVatPriceInfo?.grossAmount ?? amount), 0)
}

interface LiveViewCharge {
  readonly price: number
  /** When the minutes of the device begin anew. */
  readonly date?: Temporal.PlainDate | undefined
}

/** For a plan or a bundle, and whatever else the cloud has summed up. */
export function summaryReceipt(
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
    featureNextTransactionDate: billingDay(feature?.nextTransactionDate) ?? liveView?.date,
    liveViewPrice: liveView?.price,
    freeMonths: 0,
  }
  const isKnownTrigger = plan?.billingTrigger === 'immediately' || plan?.billingTrigger === 'date'
  if (!plan || !isKnownTrigger) return common
  const regular = regularCharge(summary, plan)
  return {
    ...common,
    ...nextCharge(regular, summary.nextTransaction, liveView),
    planBillingDate: regular.date,
    planBillingAmount: regular.amount,
    promoCode: promoCode?.code,
    promoCodeAmount: promoCode && (promoCodeAmount(promoCode, summary, plan) ?? positive(summary.promoCodeDiscount)),
    devicePaymentDetails: plan.devicePaymentDetails,
    ...planFee(plan),
  }
}

/** What the plan itself costs this time, now or on a later day. */
function planFee(plan: SubscriptionPaymentDetailModel): Partial<ReceiptData> {
  const amount = plan.amountVatPriceInfo?.grossAmount ?? plan.amount
  if (plan.billingTrigger === 'immediately') return { proratedFee: positive(amount) }
  const discount = plan.discountVatPriceInfo?.grossAmount ?? plan.discountAmount
  if (amount + discount === 0) return {}
  // A discount is taken off already, but for one that is told below zero. It may be all of it.
  return { scheduledFee: Math.max(0, amount + Math.min(0, discount)), scheduledFeeDate: billingDay(plan.date) }
}

/** For a plan with which live view is given up: the cloud doesn't know that yet, and may count it into the next charge. */
export function receiptWithoutLiveView(
  summary: SubscriptionPaymentSummaryModel,
  promoCode?: PromoCodeModel,
): ReceiptData {
  const receipt = summaryReceipt(summary, promoCode)
  const { nextBillingAmount, nextBillingDate, scheduledFee, scheduledFeeDate, vatRate = 0 } = receipt
  const regular = aboveZero(summary.details.find(isPlan)?.regularAmount)
  const isFeeNext = scheduledFeeDate && nextBillingDate?.equals(scheduledFeeDate)
  const ofPlan = isFeeNext ? scheduledFee : regular && regular * (1 + vatRate / 100)
  if (ofPlan === undefined || nextBillingAmount === undefined) return receipt
  const amount = Math.min(ofPlan, nextBillingAmount)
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
  date: billingDay(plan.nextTransactionDate ?? summary.nextTransactionDate ?? plan.date),
})

function nextCharge(
  { amount, date }: RegularCharge,
  nextTransaction: number | undefined,
  liveView: LiveViewCharge | undefined,
) {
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
    nextBillingAmount: nextTransaction ?? liveView.price + (amount ?? 0),
    nextBillingDate: date,
  } as const
}

/** What the code is worth, once the cloud counts it in. */
function promoCodeAmount(
  { code, benefit }: PromoCodeModel,
  summary: SubscriptionPaymentSummaryModel,
  plan: SubscriptionPaymentDetailModel,
): number | undefined {
  if (code === undefined || !plan.promoCodes?.includes(code)) return undefined
  const discount = aboveZero(plan.promoCodeDiscount)
  // Only a free month is worth all that the plan costs.
  const isFree = benefit.benefitType === 'freeOfCharge'
  if (discount !== undefined || plan.billingTrigger === 'immediately' || !isFree) return discount
  return aboveZero(plan.regularAmount) ?? aboveZero(summary.nextTransaction)
}

/** Live view for a device that has a plan: the plan's next charge may come first and take both along. */
export function liveViewReceipt(
  summary: SubscriptionPaymentSummaryModel,
  plan: CameraPlanModel,
  feature: PlanFeatureModel,
  category: string,
  freeCode?: PromoCodeModel,
): ReceiptData {
  // The code's worth is told without VAT, the amount with it.
  const free = (freeCode?.lossValue ?? 0) * vatFactor(feature)
  const total = Math.max(0, dueNow(summary) - free)
  // More minutes are bought once: what goes on is live view itself.
  const regular = liveViewFeature(plan.basicPlan) ?? feature
  return {
    total,
    totalVatAmount: total > 0 ? summary.immediatelyPaymentVatAmount : undefined,
    promoCode: freeCode?.code,
    promoCodeAmount: positive(free),
    ...chargeAfterLiveView(plan, featurePrice(regular), category),
    liveViewPrice: featurePrice(feature),
    liveViewMinutes: Math.floor((feature.duration ?? 0) / 60),
    freeMonths: 0,
  }
}

/** Live view that is bought together with a change of the plan. */
export function featureReceipt(
  summary: SubscriptionPaymentSummaryModel,
  present: CameraPlanModel | undefined,
  category: string,
  promoCode?: PromoCodeModel,
): ReceiptData {
  const bought = summary.details.find(({ subscriptionType }) => subscriptionType === 'cameraFeature')
  const price =
    bought &&
    (bought.amountVatPriceInfo?.grossAmount ?? bought.amount) +
      (bought.discountVatPriceInfo?.grossAmount ?? bought.discountAmount)
  const feature = liveViewFeature(present?.basicPlan)
  if (summary.details.some(isPlan) || !present || !feature) {
    // With a plan by the year it is charged long before the plan is.
    const date = billingDay(bought?.nextTransactionDate)
    return summaryReceipt(summary, promoCode, price === undefined ? undefined : { price, date })
  }
  const isFree = promoCode?.benefit.benefitType === 'freeOfCharge' && promoCode.benefit.measure === 'months'
  return {
    ...summaryReceipt(summary, promoCode),
    ...chargeAfterLiveView(present, featurePrice(feature), category),
    promoCode: promoCode?.code,
    liveViewPrice: featurePrice(feature),
    freeMonths: isFree ? Math.trunc(promoCode.benefit.value) : 0,
  }
}

/**
 * A new plan with live view that is free in its first month. After that it's charged like any other, whether or not the
 * cloud counts it in by now.
 */
export function receiptWithGift(
  summary: SubscriptionPaymentSummaryModel,
  { price, months }: { readonly price: number; readonly months: number },
  promoCode?: PromoCodeModel,
): ReceiptData {
  const date = months > 1 ? billingToday().add({ months: 1 }) : undefined
  const receipt = summaryReceipt(summary, promoCode, { price, date })
  if (receipt.nextBillingPriceType !== 'cameraPlanAndLiveView') return receipt
  const { nextBillingAmount = 0, nextBillingDate, vatRate = 0 } = receipt
  const regular = (summary.details.find(isPlan)?.regularAmount ?? 0) * (1 + vatRate / 100)
  return {
    ...receipt,
    nextBillingAmount: Math.max(nextBillingAmount, regular + price),
    featureNextTransactionDate: nextBillingDate,
  }
}

function chargeAfterLiveView(plan: CameraPlanModel, liveViewPrice: number, category: string): Partial<ReceiptData> {
  const date = limitResetDay(plan)
  const end = billingDay(plan.cameraPlan?.expirationDate)
  // Of a plan that ends, pauses or changes by then the present price tells nothing.
  const goesOn = courseOf(plan).kind === 'runs'
  const period = periodPrice(plan, category) ?? 0
  const ofPlan = goesOn ? { planBillingDate: end, planBillingAmount: period } : {}
  if (date && !(end && Temporal.PlainDate.compare(date, end) >= 0)) {
    return {
      ...ofPlan,
      featureNextTransactionDate: date,
      nextBillingPriceType: 'liveView',
      nextBillingDate: date,
      nextBillingAmount: liveViewPrice,
    }
  }
  if (!goesOn) return {}
  return {
    ...ofPlan,
    featureNextTransactionDate: end,
    nextBillingPriceType: 'cameraPlanAndLiveView',
    nextBillingDate: end,
    nextBillingAmount: liveViewPrice + period,
  }
}

/** Live view that the device has by now goes on with the next plan. */
export function liveViewThatStays(plan: CameraPlanModel | undefined, next: PlanFeatureModel | undefined) {
  if (!plan || !next || !hasLiveViewFeature(plan)) return undefined
  return { price: featurePrice(next), date: limitResetDay(plan) }
}
