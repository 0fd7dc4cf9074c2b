import type {
  BillingDataDetailModel,
  BillingDataModel,
  BillingHistoryModel,
} from '../../models/plans/bills_and_bill_lines'

/** Sorts bills by date, latest first. Bills without a date come last. */
export const sortBills = (bills: readonly BillingDataModel[]): readonly BillingDataModel[] =>
  bills.toSorted((one, other) => (other.billingDate ?? '').localeCompare(one.billingDate ?? ''))

/** The unpaid amount. Negative if the user has credit. */
export const getUnpaidBalance = ({ currentBalance = 0, billAmount = 0 }: BillingHistoryModel): number =>
  currentBalance + billAmount

/** Total of a bill, including VAT. */
export const getBillTotal = ({ vatBalanceInfo, balance = 0 }: BillingDataModel): number =>
  vatBalanceInfo?.grossAmount ?? balance

/** Amount of a line including VAT, computed with the bill's rate if necessary. Undefined if the line has no price. */
export function getBillLineAmount({ vatPriceInfo, balance }: BillingDataDetailModel, vatRate = 0): number | undefined {
  if (balance === undefined) return undefined
  return vatPriceInfo?.grossAmount ?? balance * (1 + vatRate / 100)
}

/** Title of a line and up to two subtitles. Undefined if the line has no title. */
export function getBillLineTitleAndSubtitles({ planName, note, deviceName, imei }: BillingDataDetailModel) {
  const title = planName ?? note
  if (!title) return undefined
  return { title, second: deviceName, third: planName ? (note ?? imei) : imei }
}
