import { expect, it, vi } from 'vitest'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { SubscriptionPaymentSummaryModel } from '../../models/plans/payment_models'
import type { PlanCardModel } from '../../models/plans/plan_card'
import { getScheduledPayments } from './payment_schedule'
import { createPlanReceiptWithAddedLiveView, type ReceiptData } from './receipt'

const day = (text: string) => Temporal.PlainDate.from(text)
const nextChargeDate = day('2026-01-31')

function itemsOf(duration: PlanCardModel['duration'], receipt: Partial<ReceiptData>, includesLiveView = false) {
  const liveView = { featureId: 2, name: 'LiveView', price: 5 }
  const card = { duration, price: duration === 'annual' ? 96 : 8, liveView, entry: {}, plan: {} } as PlanCardModel
  const input = { receipt: { total: 0, freeMonths: 0, ...receipt }, card, includesLiveView, nextChargeDate }
  return getScheduledPayments(input).map(({ type, date, amount, isDeduction }) => [
    type,
    date.toString(),
    amount,
    isDeduction,
  ])
}

it('lists the charges after today', () => {
  expect(itemsOf('monthly', { nextBillingDate: day('2026-02-28'), nextBillingAmount: 8 })).toEqual([
    ['planMonthly', '2026-02-28', 8, false],
  ])
  // February 31 doesn't exist. Like on the server, it overflows into March.
  expect(itemsOf('monthly', { scheduledFee: 3, scheduledFeeDate: day('2026-02-10') })).toEqual([
    ['partialFee', '2026-02-10', 3, true],
    ['planMonthly', '2026-03-03', 8, false],
  ])
})

it('takes amounts from the catalog that the server leaves out', () => {
  expect(itemsOf('monthly', { nextBillingDate: day('2026-02-28') })).toEqual([['planMonthly', '2026-02-28', 8, false]])
  const liveView = { nextBillingDate: day('2026-02-28'), featureNextTransactionDate: day('2026-02-28') }
  expect(itemsOf('monthly', liveView, true)).toEqual([['planMonthly', '2026-02-28', 13, false]])
  const next = { featureNextTransactionDate: day('2026-02-07'), nextBillingAmount: 5 }
  expect(itemsOf('monthly', { ...next, planBillingDate: day('2026-02-28') }, true)).toEqual([
    ['lv', '2026-02-07', 5, false],
    ['planMonthly', '2026-02-28', 8, false],
  ])
})

it('lists live view separately if it is charged on another date than the plan', () => {
  const liveView = { liveViewPrice: 5, featureNextTransactionDate: day('2026-02-07') }
  const next = { nextBillingDate: day('2026-02-07'), nextBillingAmount: 5 }
  const plan = { planBillingDate: day('2026-02-28'), planBillingAmount: 8 }
  expect(itemsOf('monthly', { ...liveView, ...next, ...plan }, true)).toEqual([
    ['lv', '2026-02-07', 5, false],
    ['planMonthly', '2026-02-28', 8, false],
  ])
})

it('merges charges on the same date, except live view and an annual plan', () => {
  const fee = { promoCode: 'HALF', scheduledFee: 3, scheduledFeeDate: day('2026-02-10'), liveViewPrice: 5 }
  const sameDay = { ...fee, featureNextTransactionDate: day('2026-02-10'), nextBillingDate: day('2026-03-10') }
  expect(itemsOf('monthly', sameDay, true)).toEqual([
    ['partialFee', '2026-02-10', 8, true],
    ['planMonthly', '2026-03-10', 13, false],
  ])
  const nextBillingDate = day('2027-01-31')
  const year = { liveViewPrice: 5, featureNextTransactionDate: nextBillingDate, nextBillingDate }
  expect(itemsOf('annual', year, true)).toEqual([
    ['lv', '2027-01-31', 5, false],
    ['planAnnually', '2027-01-31', 96, false],
  ])
})

it('includes live view in the first charge of a plan that starts later', () => {
  const liveView = { liveViewPrice: 5, featureNextTransactionDate: day('2026-02-10') }
  expect(itemsOf('monthly', { ...liveView, scheduledFee: 8, scheduledFeeDate: day('2026-02-10') }, true)).toEqual([
    ['partialFee', '2026-02-10', 13, true],
    ['planMonthly', '2026-03-03', 13, false],
  ])
  // The current plan is annual. Until the new plan starts, live view is charged every month.
  expect(itemsOf('monthly', { ...liveView, scheduledFee: 8, scheduledFeeDate: day('2026-08-10') }, true)).toEqual([
    ['lv', '2026-02-10', 5, false],
    ['partialFee', '2026-08-10', 13, true],
    ['planMonthly', '2026-08-31', 13, false],
  ])
})

it.each([
  [
    10,
    [
      ['lv', '2026-01-25', 5, false],
      ['planMonthly', '2026-02-04', 8, false],
    ],
  ],
  [20, [['planMonthly', '2026-02-04', 13, false]]],
])('schedules the charges of added live view whose minutes are reset in %i days', (daysTillLimitReset, expected) => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 15, 12) })
  const feature = { featureId: 2, name: 'LiveView', price: 5 }
  const currentPlan = CameraPlanModel.parse({
    finalPrice: 8,
    basicPlan: { id: 1, name: 'A', displayName: 'A', features: [feature] },
    cameraPlan: { duration: 1, status: 'Active', daysTillLimitReset, expirationDate: Date.UTC(2026, 1, 4) },
  })
  const liveViewDetail = { subscriptionType: 'CameraFeature', amount: 5, nextTransactionDate: Date.UTC(2026, 1, 15) }
  const price = SubscriptionPaymentSummaryModel.parse({ immediatelyPaymentAmount: 5, details: [liveViewDetail] })
  expect(itemsOf('monthly', createPlanReceiptWithAddedLiveView(price, currentPlan, 'SCOUT'), true)).toEqual(expected)
  vi.useRealTimers()
})
