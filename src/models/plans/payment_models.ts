import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createOptionalSchema,
  createSchemaWithFallback,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import { VatPriceInfoModel } from './basic_camera_plan_model'

// Prices, payments and unpaid bills. Dates are in milliseconds. For charges, only the day matters: their time is always
// midnight in UTC.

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
  physicalDeviceId: createOptionalSchema(z.string()),
})
export type DevicePaymentDetailsModel = z.infer<typeof DevicePaymentDetailsModel>

/** One part of a purchase, such as a plan or live view, with its price. */
export const SubscriptionPaymentDetailModel = z.object({
  physicalDeviceIdentifier: createOptionalSchema(z.string()),
  amount: z.number(),
  discountAmount: createSchemaWithFallback(z.number(), 0),
  amountVatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  discountVatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  promoCodeDiscount: createOptionalSchema(z.number()),
  date: createOptionalSchema(roundedDownNumberSchema),
  nextTransactionDate: createOptionalSchema(roundedDownNumberSchema),
  billingTrigger: BillingTrigger.or('unknown'),
  subscriptionType: SubscriptionType.or('unknown'),
  basicSubscriptionId: createOptionalSchema(roundedDownNumberSchema),
  promoCodes: createOptionalSchema(z.array(z.string())),
  regularAmount: createOptionalSchema(z.number()),
  devicePaymentDetails: createOptionalSchema(createLenientListSchema(DevicePaymentDetailsModel, 'device payment')),
})
export type SubscriptionPaymentDetailModel = z.infer<typeof SubscriptionPaymentDetailModel>

/** Quote for a purchase: the amount due now and at the next charge. */
export const SubscriptionPaymentSummaryModel = z.object({
  immediatelyPaymentAmount: createOptionalSchema(z.number()),
  immediatelyPaymentVatAmount: createOptionalSchema(z.number()),
  discountAmount: createOptionalSchema(z.number()),
  partialFeeDiscount: createOptionalSchema(z.number()),
  promoCodeDiscount: createOptionalSchema(z.number()),
  details: createLenientListSchema(SubscriptionPaymentDetailModel, 'payment detail'),
  nextTransactionVatPriceInfo: createOptionalSchema(VatPriceInfoModel),
  nextTransaction: createOptionalSchema(z.number()),
  nextTransactionDate: createOptionalSchema(roundedDownNumberSchema),
})
export type SubscriptionPaymentSummaryModel = z.infer<typeof SubscriptionPaymentSummaryModel>

/** Response to the purchase of a plan. The purchase was accepted, even if fields are missing. */
export const SubscriptionPaymentResultModel = z.object({
  currentSubscription: createOptionalSchema(SubscriptionPaymentDetailModel),
})

export const BundlePaymentResultModel = z.object({
  currentSubscriptionBundle: createOptionalSchema(
    z.object({
      regularAmount: createOptionalSchema(z.number()),
      date: createOptionalSchema(roundedDownNumberSchema),
      generalSizeOfBundle: createOptionalSchema(roundedDownNumberSchema),
    }),
  ),
})

/** The next charge of the user's card. Dates are ISO strings. */
export const BillingDateModel = z.object({
  paymentCardId: createOptionalSchema(z.string()),
  nextBillingDate: createOptionalSchema(z.string()),
  nextPaymentDate: createOptionalSchema(z.string()),
})
export type BillingDateModel = z.infer<typeof BillingDateModel>

const PaymentStatusDetailsModel = z.object({
  physicalDeviceIdentifier: createOptionalSchema(z.string()),
  basicSubscriptionId: createOptionalSchema(roundedDownNumberSchema),
  duration: createOptionalSchema(roundedDownNumberSchema),
  paymentCardId: createOptionalSchema(z.string()),
})

/** Whether all charges were successful, and what is owed otherwise. */
export const PaymentStatusModel = z.object({
  isCorrect: createOptionalSchema(z.boolean()),
  amountOfArrears: createOptionalSchema(z.number()),
  details: createLenientListSchema(PaymentStatusDetailsModel, 'unpaid plan'),
})
export type PaymentStatusModel = z.infer<typeof PaymentStatusModel>

export const PaymentState = defineServerEnum({
  paid: 'Paid',
  processing: 'Processing',
  failed: 'Failed',
  unknown: 'unknown',
})
