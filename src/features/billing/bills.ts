import type { BillingDataDetailModel, BillingDataModel, BillingHistoryModel } from '../../models/plans/payment_models'

/** Latest first, those without a date last. */
export const inOrder = (bills: readonly BillingDataModel[]): readonly BillingDataModel[] =>
  bills.toSorted((one, other) => (other.billingDate ?? '').localeCompare(one.billingDate ?? ''))

/** What is still to be paid; below zero it is the user's. */
export const amountOwed = ({ currentBalance = 0, billAmount = 0 }: BillingHistoryModel): number =>
  currentBalance + billAmount

/** What was charged, with VAT. */
export const amountOf = ({ vatBalanceInfo, balance = 0 }: BillingDataModel): number =>
  vatBalanceInfo?.grossAmount ?? balance

/** A line of a bill, with VAT: its own, else by the rate of the bill. Undefined when it has no price. */
export function lineAmount({ vatPriceInfo, balance }: BillingDataDetailModel, vatRate = 0): number | undefined {
  if (balance === undefined) return undefined
  return vatPriceInfo?.grossAmount ?? balance * (1 + vatRate / 100)
}

/** What a line is about, and up to two things more. Nothing where it says neither. */
export function wordsOf({ planName, note, deviceName, imei }: BillingDataDetailModel) {
  const title = planName ?? note
  if (!title) return undefined
  return { title, second: deviceName, third: planName ? (note ?? imei) : imei }
}
