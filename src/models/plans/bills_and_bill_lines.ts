/*
 * Describes a user's billing history as nested schemas: the history holds bills, and each bill
 * holds its lines, with cards, VAT and payment states taken from neighbouring models. The inner
 * schemas are declared first because the outer ones use them while the module loads. Each schema
 * shares its name with the type inferred from it, so changing a field changes both the runtime
 * check and the static type.
 */
import * as z from 'zod/mini'
import {
  createLenientListSchema,
  createOptionalSchema,
  defineServerEnum,
  roundedDownNumberSchema,
} from '../json_schemas'
import { VatPriceInfoModel } from './basic_camera_plan_model'
import { CardModel } from './payment_card_model'
import { PaymentState } from './payment_models'

export const BillingType = defineServerEnum({
  bill: 'Bill',
  refund: 'Refund',
  promotion: 'Promotion',
  credit: 'Credit',
  unknown: 'unknown',
})
/**
 * Derived from the enum's own members, so the type can't drift from the list above.
 */
export type BillingType = (typeof BillingType.members)[number]

/** An item of a bill. */
export const BillingDataDetailModel = z.object({
  billingType: BillingType.or('unknown'),
  balance: createOptionalSchema(z.number()),
  paymentState: PaymentState.or('unknown'),
  physicalDeviceIdentifier: createOptionalSchema(z.string()),
  deviceName: createOptionalSchema(z.string()),
  planName: createOptionalSchema(z.string()),
  note: createOptionalSchema(z.string()),
  imei: createOptionalSchema(z.string()),
  vatPriceInfo: createOptionalSchema(VatPriceInfoModel),
})
export type BillingDataDetailModel = z.infer<typeof BillingDataDetailModel>

/**
 * The date, balance and card are optional, so code that shows a bill must cope with each of them
 * being undefined.
 */
export const BillingDataModel = z.object({
  /** A date and time in ISO format. */
  billingDate: createOptionalSchema(z.string()),
  balance: createOptionalSchema(z.number()),
  paymentCardId: createOptionalSchema(z.string()),
  paymentCard: createOptionalSchema(CardModel),
  vatBalanceInfo: createOptionalSchema(VatPriceInfoModel),
  billingDataDetails: createLenientListSchema(BillingDataDetailModel, 'line of a bill'),
})
export type BillingDataModel = z.infer<typeof BillingDataModel>

export const BillingHistoryModel = z.object({
  userId: createOptionalSchema(roundedDownNumberSchema),
  currentBalance: createOptionalSchema(z.number()),
  billAmount: createOptionalSchema(z.number()),
  billingData: createLenientListSchema(BillingDataModel, 'bill'),
})
export type BillingHistoryModel = z.infer<typeof BillingHistoryModel>
