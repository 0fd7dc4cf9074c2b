import { expect, it } from 'vitest'
import { BillingHistoryModel } from '../../models/plans/bills_and_bill_lines'
import { parseBillingDate } from '../../utils/billing_dates'
import { getBillLineAmount, getBillLineTitleAndSubtitles, getBillTotal, getUnpaidBalance, sortBills } from './bills'

const history = BillingHistoryModel.parse({
  currentBalance: 10.5,
  billAmount: 2,
  billingData: [
    { billingDate: '2024-03-01T00:00:00Z', balance: 8, billingDataDetails: [{ balance: 8, note: 'Extra', imei: '1' }] },
    { billingDataDetails: [{}] },
    {
      billingDate: '2024-05-01T00:00:00Z',
      balance: 10,
      vatBalanceInfo: { netAmount: 10, vatRate: 19, vatAmount: 1.9, grossAmount: 11.9 },
      billingDataDetails: [{ balance: 10, planName: 'Unlimited', deviceName: 'Creek', imei: '2' }],
    },
  ],
})

it('puts the latest bill first, and those without a date last', () => {
  const bills = sortBills(history.billingData)
  expect(bills.map(({ billingDate }) => billingDate?.slice(0, 7))).toEqual(['2024-05', '2024-03', undefined])
  expect(getUnpaidBalance(history)).toBe(12.5)
  expect(bills.map(bill => parseBillingDate(bill.billingDate)?.toString())).toEqual([
    '2024-05-01',
    '2024-03-01',
    undefined,
  ])
  expect(parseBillingDate('05/01/2024')).toBeUndefined()
})

it('includes VAT in all amounts, even if only the bill contains the rate', () => {
  const [may, march, undated] = sortBills(history.billingData)
  if (!may || !march || !undated) throw new Error('three bills')
  expect([may, march, undated].map(getBillTotal)).toEqual([11.9, 8, 0])
  const amounts = [may, march, undated].map(bill =>
    bill.billingDataDetails.map(line => getBillLineAmount(line, bill.vatBalanceInfo?.vatRate)),
  )
  expect(amounts).toEqual([[expect.closeTo(11.9)], [8], [undefined]])
  expect([may, march, undated].map(bill => bill.billingDataDetails.map(getBillLineTitleAndSubtitles))).toEqual([
    [{ title: 'Unlimited', second: 'Creek', third: '2' }],
    [{ title: 'Extra', second: undefined, third: '1' }],
    [undefined],
  ])
})
