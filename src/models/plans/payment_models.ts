import * as z from 'zod/mini'
import { listOf, optional, whole, wireEnum, withDefault } from '../json'
import { VatPriceInfoModel } from './basic_plan_model'
import { CardModel } from './card_model'

// Prices, payments and debts. Dates are in milliseconds. For charges, only the day matters: their time is always midnight in
// UTC.

const BillingTrigger = wireEnum({
  date: 'Date',
  reachingLimit: 'ReachingLimit',
  immediately: 'Immediately',
  additionalStorage: 'AdditionalStorage',
  unknown: 'unknown',
})

const SubscriptionType = wireEnum({
  userSubscription: 'UserSubscription',
  userFeature: 'UserFeature',
  cameraSubscription: 'CameraSubscription',
  cameraSubscriptionBundle: 'CameraSubscriptionBundle',
  cameraFeature: 'CameraFeature',
  unknown: 'unknown',
})

export const DevicePaymentDetailsModel = z.object({
  amount: z.number(),
  physicalDeviceId: optional(z.string()),
})
export type DevicePaymentDetailsModel = z.infer<typeof DevicePaymentDetailsModel>

/** A payment for a purchase, or a quote for one. */
export const SubscriptionPaymentDetailModel = z.object({
  physicalDeviceIdentifier: optional(z.string()),
  amount: z.number(),
  discountAmount: withDefault(z.number(), 0),
  amountVatPriceInfo: optional(VatPriceInfoModel),
  discountVatPriceInfo: optional(VatPriceInfoModel),
  promoCodeDiscount: optional(z.number()),
  date: optional(whole),
  nextTransactionDate: optional(whole),
  billingTrigger: BillingTrigger.or('unknown'),
  subscriptionType: SubscriptionType.or('unknown'),
  basicSubscriptionId: optional(whole),
  promoCodes: optional(z.array(z.string())),
  regularAmount: optional(z.number()),
  devicePaymentDetails: optional(listOf(DevicePaymentDetailsModel, 'device payment')),
})
export type SubscriptionPaymentDetailModel = z.infer<typeof SubscriptionPaymentDetailModel>

/** Quote for a purchase: the amount due now and at the next charge. */
export const SubscriptionPaymentSummaryModel = z.object({
  immediatelyPaymentAmount: optional(z.number()),
  immediatelyPaymentVatAmount: optional(z.number()),
  discountAmount: optional(z.number()),
  partialFeeDiscount: optional(z.number()),
  promoCodeDiscount: optional(z.number()),
  details: listOf(SubscriptionPaymentDetailModel, 'payment detail'),
  nextTransactionVatPriceInfo: optional(VatPriceInfoModel),
  nextTransaction: optional(z.number()),
  nextTransactionDate: optional(whole),
})
export type SubscriptionPaymentSummaryModel = z.infer<typeof SubscriptionPaymentSummaryModel>

/** Response to the purchase of a plan. The purchase was accepted, even if fields are missing. */
export const SubscriptionPaymentResultModel = z.object({
  currentSubscription: optional(SubscriptionPaymentDetailModel),
})

export const BundlePaymentResultModel = z.object({
  currentSubscriptionBundle: optional(
    z.object({ regularAmount: optional(z.number()), date: optional(whole), generalSizeOfBundle: optional(whole) }),
  ),
})

/** The next charge of the user's card. Dates are ISO strings. */
export const BillingDateModel = z.object({
  paymentCardId: optional(z.string()),
  nextBillingDate: optional(z.string()),
  nextPaymentDate: optional(z.string()),
})
export type BillingDateModel = z.infer<typeof BillingDateModel>

const PaymentStatusDetailsModel = z.object({
  physicalDeviceIdentifier: optional(z.string()),
  basicSubscriptionId: optional(whole),
  duration: optional(whole),
  paymentCardId: optional(z.string()),
})

/** Whether all charges were successful, and what is owed otherwise. */
export const PaymentStatusModel = z.object({
  isCorrect: optional(z.boolean()),
  amountOfArrears: optional(z.number()),
  details: listOf(PaymentStatusDetailsModel, 'unpaid plan'),
})
export type PaymentStatusModel = z.infer<typeof PaymentStatusModel>

export const BillingType = wireEnum({
  bill: 'Bill',
  refund: 'Refund',
  promotion: 'Promotion',
  credit: 'Credit',
  unknown: 'unknown',
})
export type BillingType = (typeof BillingType.members)[number]

const PaymentState = wireEnum({ paid: 'Paid', processing: 'Processing', failed: 'Failed', unknown: 'unknown' })

/** An item of a bill. */
export const BillingDataDetailModel = z.object({
  billingType: BillingType.or('unknown'),
  balance: optional(z.number()),
  paymentState: PaymentState.or('unknown'),
  physicalDeviceIdentifier: optional(z.string()),
  deviceName: optional(z.string()),
  planName: optional(z.string()),
  note: optional(z.string()),
  imei: optional(z.string()),
  vatPriceInfo: optional(VatPriceInfoModel),
})
export type BillingDataDetailModel = z.infer<typeof BillingDataDetailModel>

export const BillingDataModel = z.object({
  /** A date and time in ISO format. */
  billingDate: optional(z.string()),
  balance: optional(z.number()),
  paymentCardId: optional(z.string()),
  paymentCard: optional(CardModel),
  vatBalanceInfo: optional(VatPriceInfoModel),
  billingDataDetails: listOf(BillingDataDetailModel, 'line of a bill'),
})
export type BillingDataModel = z.infer<typeof BillingDataModel>

export const BillingHistoryModel = z.object({
  userId: optional(whole),
  currentBalance: optional(z.number()),
  billAmount: optional(z.number()),
  billingData: listOf(BillingDataModel, 'bill'),
})
export type BillingHistoryModel = z.infer<typeof BillingHistoryModel>
