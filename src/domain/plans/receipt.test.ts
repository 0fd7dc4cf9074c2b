/*
 * Checks the receipts that are built from server quotes: amounts due now, later charges with their
 * dates, promo code savings and VAT. Raw quotes and plans pass through the models' `parse`, then
 * through a `create…` function. The assertions read the receipt directly, or the sorted list that
 * `getUpcomingCharges` derives from it. Dates are compared as ISO strings. The tests share the
 * builders `summary` and `plan`, the live view `feature` and a clock that stands still, on which
 * the expected dates depend.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { CameraPlanModel } from '../../models/camera/camera_plan_model'
import { PlanFeatureModel } from '../../models/plans/basic_camera_plan_model'
import { SubscriptionPaymentSummaryModel } from '../../models/plans/payment_models'
import { PromoCodeModel } from '../../models/plans/promo_code_model'
import {
  areReceiptChargesEqual,
  createLiveViewReceipt,
  createLiveViewRemovalReceipt,
  createPlanReceiptWithAddedLiveView,
  createPlanReceiptWithFreeLiveView,
  createReceiptForExtraPhotoOrVideo,
  createReceiptFromPaymentSummary,
  getUpcomingCharges,
} from './receipt'

// Months count from 0 in `Date.UTC`, so today is 1 March 2024. The limit reset in 10 days (11
// March) and "today plus one month" (1 April) are both relative to this day.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2024, 2, 1, 12) }))
afterEach(() => void vi.useRealTimers())

/**
 * `detail` overrides fields of the single plan entry, while `more` sets fields of the whole quote.
 * Some names, such as `promoCodeDiscount`, exist on both levels, so the argument decides which one
 * is tested. Parsing is needed because the quotes use values like 'Immediately', whereas the
 * receipt code compares with 'immediately'.
 */
const summary = (detail: object, more = {}) =>
  SubscriptionPaymentSummaryModel.parse({
    details: [{ subscriptionType: 'CameraSubscription', amount: 8, discountAmount: 0, ...detail }],
    ...more,
  })

it('lists a later charge once', () => {
  // No `nextTransactionDate` is given, so the next billing date falls back to `date`, which is
  // also the date of the scheduled fee. Because both dates are equal, `getUpcomingCharges` can
  // merge the two into one entry.
  const later = { regularAmount: 8, billingTrigger: 'Date', date: 1_690_070_400_000 }
  const receipt = createReceiptFromPaymentSummary(summary(later, { immediatelyPaymentAmount: 0 }))
  expect(receipt).toMatchObject({ total: 0, nextBillingAmount: 8, scheduledFee: 8 })
  expect(String(receipt.nextBillingDate)).toBe('2023-07-23')
  expect(receipt.isPlanChargedNow).toBe(false)
})

it('adds up the immediate charges if the total is missing, and rejects a response without any', () => {
  expect(createReceiptFromPaymentSummary(summary({ billingTrigger: 'Immediately' })).total).toBe(8)
  // An empty list of details must fail instead of adding up to 0, which users would see as a free
  // purchase.
  expect(() => createReceiptFromPaymentSummary(SubscriptionPaymentSummaryModel.parse({}))).toThrow('no price')
})

it('shows the immediate charge with its discounts and VAT', () => {
  const amountVatPriceInfo = { netAmount: 7, vatRate: 20, vatAmount: 1.4, grossAmount: 8.4 }
  // The saving of 2 is read from `promoCodeDiscount`, and only because `promoCodes` contains the
  // code. The 2 percent in the code's benefit isn't used for the calculation.
  const now = { amount: 7, amountVatPriceInfo, billingTrigger: 'Immediately', promoCodes: ['A'], promoCodeDiscount: 2 }
  const code = PromoCodeModel.parse({
    promoCodeId: 1,
    code: 'A',
    startDate: '',
    expirationDate: '',
    benefit: { benefitType: 'ValueDiscount', measure: 'Percents', value: 2 },
  })
  // The credit is negative here, but receipts hold it as a positive number: -1 becomes 1.
  const more = { immediatelyPaymentAmount: 8.4, immediatelyPaymentVatAmount: 1.4, partialFeeDiscount: -1 }
  expect(createReceiptFromPaymentSummary(summary(now, more), code)).toMatchObject({
    total: 8.4,
    totalVatAmount: 1.4,
    isPlanChargedNow: true,
    partialFeeDiscount: 1,
    promoCodeAmount: 2,
  })
})

// The plan is charged later and its entry has no discount. A code that makes the plan free then
// saves the regular price, 8. For the other types, only the discount of the whole quote is left: 3
// in the last row, none in the second.
it.each([
  ['FreeOfCharge', {}, 8],
  ['FreeOfChargeFeature', {}, undefined],
  ['ValueDiscount', { promoCodeDiscount: 3 }, 3],
])('subtracts the value of a promo code of type %s, not the price of the plan', (benefitType, more, amount) => {
  const start = { promoCodeId: 1, code: 'A', startDate: '', expirationDate: '' }
  const code = PromoCodeModel.parse({ ...start, benefit: { benefitType, value: 2 } })
  const later = { billingTrigger: 'Date', regularAmount: 8, promoCodes: ['A'] }
  expect(createReceiptFromPaymentSummary(summary(later, more), code).promoCodeAmount).toBe(amount)
})

it('excludes discounts and removed live view from a later charge', () => {
  const later = { billingTrigger: 'Date', date: Date.UTC(2024, 2, 10), regularAmount: 8 }
  const feeWith = (detail: object) => createReceiptFromPaymentSummary(summary({ ...later, ...detail })).scheduledFee
  // A positive discount is already part of the amount, so 6 stays 6. A negative one still has to
  // be added: 8 - 2 = 6.
  expect([feeWith({ amount: 6, discountAmount: 2 }), feeWith({ amount: 8, discountAmount: -2 })]).toEqual([6, 6])
  // A fully discounted fee stays in the receipt as 0. It would only be left out if amount and
  // discount added up to 0.
  expect(feeWith({ amount: 0, discountAmount: 8 })).toBe(0)
  // 13 stands for a quote that still includes live view. The receipt takes the lower of this and
  // the plan's own price: the scheduled fee if it's due on the same day, otherwise the regular
  // amount.
  const nextTransaction = 13
  expect(createLiveViewRemovalReceipt(summary(later, { nextTransaction })).nextBillingAmount).toBe(8)
  const now = { billingTrigger: 'Immediately', nextTransactionDate: Date.UTC(2024, 3, 1), regularAmount: 8 }
  expect(createLiveViewRemovalReceipt(summary(now, { nextTransaction })).nextBillingAmount).toBe(8)
})

const feature = PlanFeatureModel.parse({ featureId: 2, name: 'LiveView', price: 5, duration: '02:30:00' })
/**
 * The limit reset is fixed at 11 March, so `endsInDays` decides whether the plan ends before or
 * after live view is due again.
 */
const plan = (endsInDays: number) =>
  CameraPlanModel.parse({
    finalPrice: 8,
    basicPlan: { id: 1, name: 'A', displayName: 'A' },
    cameraPlan: { duration: 1, daysTillLimitReset: 10, expirationDate: Date.UTC(2024, 2, 1 + endsInDays) },
  })

// After 20 days, the plan ends on 21 March, so live view is charged alone on 11 March. After 9
// days, it ends on 10 March, before the reset, and both are charged together: 8 + 5 = 13.
it.each([
  [20, 5, '2024-03-11', 'liveView'],
  [9, 13, '2024-03-10', 'cameraPlanAndLiveView'],
])('finds the next charge after live view was added to a plan that ends in %i days: %i', (days, amount, day, type) => {
  const receipt = createLiveViewReceipt(summary({}, { immediatelyPaymentAmount: 5 }), plan(days), feature, 'SCOUT')
  expect([receipt.nextBillingAmount, String(receipt.nextBillingDate), receipt.nextBillingPriceType]).toEqual([
    amount,
    day,
    type,
  ])
})

it('leaves out the next charge if the server doesn’t send the plan’s price', () => {
  const without = { ...plan(9), finalPrice: undefined }
  const added = createLiveViewReceipt(summary({}, { immediatelyPaymentAmount: 5 }), without, feature, 'SCOUT')
  const quoteWith = (detail: object) => summary({ billingTrigger: 'Immediately', ...detail })
  // Without a regular amount, the sum with live view is unknown. Showing just 5 would understate
  // the next charge, so there is no entry at all.
  const kept = createReceiptFromPaymentSummary(quoteWith({}), undefined, { price: 5 })
  const free = createPlanReceiptWithFreeLiveView(quoteWith({}), { price: 5, months: 1 })
  expect([added, kept, free].map(getUpcomingCharges)).toEqual([[], [], []])
  // A regular amount of 0 is a known price, unlike a missing one, so the sum is 0 + 5.
  const freePlan = createReceiptFromPaymentSummary(quoteWith({ regularAmount: 0 }), undefined, { price: 5 })
  expect(getUpcomingCharges(freePlan)).toMatchObject([{ type: 'cameraPlanAndLiveView', amount: 5 }])
})

it('lists the plan’s charge after an earlier one for live view, and detects when it changes', () => {
  const receipt = createLiveViewReceipt(summary({}, { immediatelyPaymentAmount: 5 }), plan(20), feature, 'SCOUT')
  expect(getUpcomingCharges(receipt).map(({ type, date, amount }) => [type, `${date}`, amount])).toEqual([
    ['liveView', '2024-03-11', 5],
    ['cameraPlan', '2024-03-21', 8],
  ])
  expect(areReceiptChargesEqual(receipt, { ...receipt })).toBe(true)
  // The plan's amount only counts as a charge of its own because the next charge is for live view
  // alone. With another type, this change would go unnoticed.
  expect(areReceiptChargesEqual(receipt, { ...receipt, planBillingAmount: 12.5 })).toBe(false)
})

it('tells when a planned pause will end the live view that is bought now', () => {
  const endOf = (status: string) => {
    const current = plan(5)
    // The status is replaced after parsing, so it has to be the parsed spelling. The plan expires
    // 5 days after 1 March, which gives the pause on 6 March.
    const cameraPlan = { ...current.cameraPlan, status }
    const price = summary({}, { immediatelyPaymentAmount: 5 })
    return createLiveViewReceipt(price, { ...current, cameraPlan } as CameraPlanModel, feature, 'SCOUT').liveViewEndsOn
  }
  expect(String(endOf('expiringActive'))).toBe('2024-03-06')
  expect(endOf('active')).toBeUndefined()
})

it('lists a next charge without a date, and detects when its price changes', () => {
  // The total is 8 in both receipts, so only `nextTransaction` can make them differ.
  const receiptFor = (nextTransaction: number) =>
    createReceiptFromPaymentSummary(
      summary({ billingTrigger: 'Immediately' }, { immediatelyPaymentAmount: 8, nextTransaction }),
    )
  expect(getUpcomingCharges(receiptFor(8))).toMatchObject([{ type: 'cameraPlan', date: undefined, amount: 8 }])
  expect(areReceiptChargesEqual(receiptFor(8), receiptFor(8))).toBe(true)
  expect(areReceiptChargesEqual(receiptFor(8), receiptFor(9))).toBe(false)
})

it('charges extra minutes once, and live view at its regular price', () => {
  const renewal = { ...feature, featureId: 3, price: 2.5 }
  const currentPlan = plan(20)
  // The plan lists live view for 5 next to the extra minutes for 2.5. The later charge must come
  // from the plan's regular live view, not from the purchased `renewal`.
  const withFeatures = { ...currentPlan, basicPlan: { ...currentPlan.basicPlan, features: [feature, renewal] } }
  const price = summary({}, { immediatelyPaymentAmount: 2.5 })
  const receipt = createLiveViewReceipt(price, withFeatures as CameraPlanModel, renewal, 'SCOUT')
  expect([receipt.total, receipt.nextBillingAmount]).toEqual([2.5, 5])
})

// Live view is due on 1 April in both cases. If the plan is due on the same day, the charges are
// combined, and the quote's 13 is used as it is, since adding 5 would count live view twice.
it.each([
  ['yearly', Date.UTC(2025, 2, 1), 5, 'liveView'],
  ['monthly', Date.UTC(2024, 3, 1), 13, 'cameraPlanAndLiveView'],
])(
  'finds the next charge after live view was bought with a plan that is billed %s',
  (_, nextTransactionDate, amount, type) => {
    const liveViewDetail = { subscriptionType: 'CameraFeature', amount: 5, nextTransactionDate: Date.UTC(2024, 3, 1) }
    const planDetail = { subscriptionType: 'CameraSubscription', amount: 8, billingTrigger: 'Immediately' }
    const price = SubscriptionPaymentSummaryModel.parse({
      details: [{ ...planDetail, nextTransactionDate }, liveViewDetail],
      nextTransaction: 13,
    })
    const receipt = createPlanReceiptWithAddedLiveView(price, undefined, 'SCOUT')
    expect([String(receipt.nextBillingDate), receipt.nextBillingAmount, receipt.nextBillingPriceType]).toEqual([
      '2024-04-01',
      amount,
      type,
    ])
  },
)

// With 12 months, live view is due one month from today, long before the plan. With one month, it
// has no date of its own and joins the plan's charge. The quote's 8 lacks live view, so the higher
// 8 + 5 = 13 replaces it.
it.each([
  [12, Date.UTC(2025, 2, 1), ['liveView 2024-04-01 5', 'cameraPlan 2025-03-01 8']],
  [1, Date.UTC(2024, 3, 1), ['cameraPlanAndLiveView 2024-04-01 13']],
])('lists the regular price of live view that is free at first, with a plan for %i months', (months, at, charges) => {
  const detail = { billingTrigger: 'Immediately', regularAmount: 8, nextTransactionDate: at }
  const receipt = createPlanReceiptWithFreeLiveView(summary(detail, { nextTransaction: 8 }), { price: 5, months })
  expect(getUpcomingCharges(receipt).map(({ type, date, amount }) => `${type} ${date} ${amount}`)).toEqual(charges)
})

it('charges nothing for a free activation if the price includes VAT', () => {
  const vatPriceInfo = { netAmount: 5, vatRate: 20, vatAmount: 1, grossAmount: 6 }
  // `lossValue` excludes VAT. With 20 % added, 5 becomes 6 and cancels the amount due; without it,
  // 1 would remain. Once the total is 0, the VAT is dropped, too.
  const code = PromoCodeModel.parse({
    promoCodeId: 1,
    startDate: '',
    expirationDate: '',
    lossValue: 5,
    benefit: { benefitType: 'FreeOfChargeFeature', value: 2 },
  })
  const price = summary({}, { immediatelyPaymentAmount: 6, immediatelyPaymentVatAmount: 1 })
  const receipt = createLiveViewReceipt(price, plan(20), { ...feature, vatPriceInfo }, 'SCOUT', code)
  expect([receipt.total, receipt.totalVatAmount]).toEqual([0, undefined])
})

// The server's 0.32 differs from the calculated price on purpose, to show that it takes
// precedence. Otherwise, 0.25 * 1.2 = 0.30, of which 0.05 is VAT.
it.each([
  ['with the VAT that the server sends for it', 20, { grossAmount: 0.32, vatAmount: 0.07 }, '0.32 0.07'],
  ['with the plan’s VAT rate if the server sends none for it', 20, undefined, '0.30 0.05'],
  ['without VAT', undefined, undefined, '0.25 undefined'],
])('shows the price of an extra video %s', (_, vatRate, itemVat, expected) => {
  const vatPriceInfo = vatRate && { netAmount: 5, vatRate, vatAmount: 1, grossAmount: 6 }
  const price = {
    ...{ duration: 1, price: 5, deviceSubscriptionType: ['SCOUT'], vatPriceInfo, videoOnDemandPrice: 0.25 },
    videoOnDemandVatPriceInfo: itemVat && { netAmount: 0.25, vatRate, ...itemVat },
  }
  const current = { basicPlan: { id: 1, name: 'A', displayName: 'A', prices: [price] }, cameraPlan: { duration: 1 } }
  const receipt = createReceiptForExtraPhotoOrVideo(CameraPlanModel.parse(current), 'SCOUT', 'odVideo')
  // Rounding to two digits hides floating-point errors, and a missing VAT amount turns into the
  // text 'undefined'.
  expect(`${receipt?.total.toFixed(2)} ${receipt?.totalVatAmount?.toFixed(2)}`).toBe(expected)
})
