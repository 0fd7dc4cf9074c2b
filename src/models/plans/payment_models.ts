import * as z from 'zod/mini'
import { defineServerEnum, listSchema, optionalSchema, schemaWithFallback, wholeNumberSchema } from '../json_schemas'
import { VatPriceInfoModel } from './basic_plan_model'
import { CardModel } from './card_model'

// Prices, payments and debts. Dates are in milliseconds. For charges, only the day matters: their time is always midnight in
// UTC.

const BillingTrigger = defineServerEnum({
  date: 'Date',
  reachingLimit: 'ReachingLimit',
  immediately: 'Immediately',
  additionalStorage: 'AdditionalStorage',
  unknown: 'unknown',
})

const SubscriptionType = defineServerEnum({
  userSubscription: 'UserSubscription',
  userFeature: 'UserFeature',
  cameraSubscription: 'CameraSubscription',
  cameraSubscriptionBundle: 'CameraSubscriptionBundle',
  cameraFeature: 'CameraFeature',
  unknown: 'unknown',
})

export const DevicePaymentDetailsModel = z.object({
  amount: z.number(),
  physicalDeviceId: optionalSchema(z.string()),
})
export type DevicePaymentDetailsModel = z.infer<typeof DevicePaymentDetailsModel>

/** A payment for a purchase, or a quote for one. */
export const SubscriptionPaymentDetailModel = z.object({
  physicalDeviceIdentifier: optionalSchema(z.string()),
  amount: z.number(),
  discountAmount: schemaWithFallback(z.number(), 0),
  amountVatPriceInfo: optionalSchema(VatPriceInfoModel),
  discountVatPriceInfo: optionalSchema(VatPriceInfoModel),
  promoCodeDiscount: optionalSchema(z.number()),
  date: optionalSchema(wholeNumberSchema),
  nextTransactionDate: optionalSchema(wholeNumberSchema),
  billingTrigger: BillingTrigger.or('unknown'),
  subscriptionType: SubscriptionType.or('unknown'),
  basicSubscriptionId: optionalSchema(wholeNumberSchema),
  promoCodes: optionalSchema(z.array(z.string())),
  regularAmount: optionalSchema(z.number()),
  devicePaymentDetails: optionalSchema(listSchema(DevicePaymentDetailsModel, 'device payment')),
})
export type SubscriptionPaymentDetailModel = z.infer<typeof SubscriptionPaymentDetailModel>

/** Quote for a purchase: the amount due now and at the next charge. */
export const SubscriptionPaymentSummaryModel = z.object({
  immediatelyPaymentAmount: optionalSchema(z.number()),
  immediatelyPaymentVatAmount: optionalSchema(z.number()),
  discountAmount: optionalSchema(z.number()),
  partialFeeDiscount: optionalSchema(z.number()),
  promoCodeDiscount: optionalSchema(z.number()),
  details: listSchema(SubscriptionPaymentDetailModel, 'payment detail'),
  nextTransactionVatPriceInfo: optionalSchema(VatPriceInfoModel),
  nextTransaction: optionalSchema(z.number()),
  nextTransactionDate: optionalSchema(wholeNumberSchema),
})
export type SubscriptionPaymentSummaryModel = z.infer<typeof SubscriptionPaymentSummaryModel>

/** Response to the purchase of a plan. The purchase was accepted, even if fields are missing. */
export const SubscriptionPaymentResultModel = z.object({
  currentSubscription: optionalSchema(SubscriptionPaymentDetailModel),
})

export const BundlePaymentResultModel = z.object({
  currentSubscriptionBundle: optionalSchema(
    z.object({
      regularAmount: optionalSchema(z.number()),
      date: optionalSchema(wholeNumberSchema),
      generalSizeOfBundle: optionalSchema(wholeNumberSchema),
    }),
  ),
})

/** The next charge of the user's card. Dates are ISO strings. */
export const BillingDateModel = z.object({
  paymentCardId: optionalSchema(z.string()),
  nextBillingDate: optionalSchema(z.string()),
  nextPaymentDate: optionalSchema(z.string()),
})
export type BillingDateModel = z.infer<typeof BillingDateModel>

const PaymentStatusDetailsModel = z.object({
  physicalDeviceIdentifier: optionalSchema(z.string()),
  basicSubscriptionId: optionalSchema(wholeNumberSchema),
  duration: optionalSchema(wholeNumberSchema),
  paymentCardId: optionalSchema(z.string()),
})

/** Whether all charges were successful, and what is owed otherwise. */
export const PaymentStatusModel = z.object({
  isCorrect: optionalSchema(z.boolean()),
  amountOfArrears: optionalSchema(z.number()),
  details: listSchema(PaymentStatusDetailsModel, 'unpaid plan'),
})
export type PaymentStatusModel = z.infer<typeof PaymentStatusModel>

export const BillingType = defineServerEnum({
  bill: 'Bill',
  refund: 'Refund',
  promotion: 'Promotion',
  credit: 'Credit',
  unknown: 'unknown',
})
export type BillingType = (typeof BillingType.members)[number]

const PaymentState = defineServerEnum({ paid: 'Paid', processing: 'Processing', failed: 'Failed', unknown: 'unknown' })

/** An item of a bill. */
export const BillingDataDetailModel = z.object({
  billingType: BillingType.or('unknown'),
  balance: optionalSchema(z.number()),
  paymentState: PaymentState.or('unknown'),
  physicalDeviceIdentifier: optionalSchema(z.string()),
  deviceName: optionalSchema(z.string()),
  planName: optionalSchema(z.string()),
  note: optionalSchema(z.string()),
  imei: optionalSchema(z.string()),
  vatPriceInfo: optionalSchema(VatPriceInfoModel),
})
export type BillingDataDetailModel = z.infer<typeof BillingDataDetailModel>

export const BillingDataModel = z.object({
  /** A date and time in ISO format. */
  billingDate: optionalSchema(z.string()),
  balance: optionalSchema(z.number()),
  paymentCardId: optionalSchema(z.string()),
  paymentCard: optionalSchema(CardModel),
  vatBalanceInfo: optionalSchema(VatPriceInfoModel),
  billingDataDetails: listSchema(BillingDataDetailModel, 'line of a bill'),
})
export type BillingDataModel = z.infer<typeof BillingDataModel>

export const BillingHistoryModel = z.object({
  userId: optionalSchema(wholeNumberSchema),
  currentBalance: optionalSchema(z.number()),
  billAmount: optionalSchema(z.number()),
  billingData: listSchema(BillingDataModel, 'bill'),
})
export type BillingHistoryModel = z.infer<typeof BillingHistoryModel>
