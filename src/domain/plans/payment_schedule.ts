import type { PlanCardModel } from '../../models/plans/plan_card'
import { calculateIncludedVat, displayPrice, getPlanFeaturePrice } from '../../models/plans/plan_card'
import type { ReceiptData } from './receipt'

// Upcoming charges of a new plan, for the price overview.

interface ScheduledPayment {
  /** `partialFee` covers the time until the next regular charge. */
  readonly type: 'planMonthly' | 'planAnnually' | 'lv' | 'partialFee'
  readonly date: Temporal.PlainDate
  /** Only for `partialFee`: the date of the next regular charge. The fee covers the plan until then. */
  readonly endDate?: Temporal.PlainDate | undefined
  readonly amount: number
  /** The part of `amount` that is for live view. */
  readonly liveView: number
  /** Whether the amount is charged only once. If false, it's the first of several regular charges. */
  readonly isDeduction: boolean
}

export interface PaymentScheduleItem extends ScheduledPayment {
  /** VAT contained in the amount. */
  readonly vat: number | undefined
}

interface ScheduleInput {
  readonly receipt: ReceiptData
  readonly card: PlanCardModel
  readonly includesLiveView: boolean
  readonly nextChargeDate: Temporal.PlainDate
}

/**
 * Adds months or years to a date. A day that doesn't exist overflows into the next month, like on the server: January
 * 31 + 1 month = March 3.
 */
const addPeriod = (day: Temporal.PlainDate, span: { years?: number; months?: number }) =>
  day
    .with({ day: 1 })
    .add(span)
    .add({ days: day.day - 1 })

const isAfter = (one: Temporal.PlainDate, other: Temporal.PlainDate) => Temporal.PlainDate.compare(one, other) > 0

function scheduledPayments(input: ScheduleInput): ScheduledPayment[] {
  const { receipt, card, includesLiveView, nextChargeDate } = input
  const { promoCode, scheduledFee = 0, scheduledFeeDate, nextBillingDate, nextBillingAmount } = receipt
  const { planBillingDate = nextBillingDate, planBillingAmount } = receipt
  const isAnnual = card.duration === 'annual'
  const hasPromotionDates = promoCode !== undefined && scheduledFeeDate !== undefined
  const liveViewDay = receipt.featureNextTransactionDate ?? nextChargeDate
  const catalogLiveViewPrice = card.liveView ? getPlanFeaturePrice(card.liveView) : 0
  const liveViewPrice = includesLiveView ? (receipt.liveViewPrice ?? catalogLiveViewPrice) : 0
  const nextPlanDate = scheduledFeeDate && firstRegularDateAfter(scheduledFeeDate, input)
  const date = nextPlanDate ?? planBillingDate ?? (isAnnual ? addPeriod(nextChargeDate, { years: 1 }) : nextChargeDate)
  // A monthly plan and live view are one charge, unless they are due on different dates.
  const isLiveViewSeparate = includesLiveView && (nextPlanDate ? isAfter(date, liveViewDay) : !liveViewDay.equals(date))

  const payments: ScheduledPayment[] = []
  if (includesLiveView && (isAnnual || isLiveViewSeparate)) {
    const isChargedWithFee = !isAnnual && scheduledFeeDate?.equals(liveViewDay) === true
    payments.push({
      type: 'lv',
      date: liveViewDay,
      amount: liveViewPrice,
      liveView: liveViewPrice,
      isDeduction: hasPromotionDates || isChargedWithFee,
    })
  }
  if (scheduledFeeDate) {
    // If live view is first charged before `scheduledFeeDate`, the next monthly charge for live view is due on
    // `scheduledFeeDate`, together with the fee.
    const liveView = !isAnnual && isAfter(scheduledFeeDate, liveViewDay) ? liveViewPrice : 0
    payments.push({
      type: 'partialFee',
      date: scheduledFeeDate,
      endDate: nextPlanDate,
      amount: scheduledFee + liveView,
      liveView,
      isDeduction: true,
    })
  }
  const isQuoted = !isAnnual && !nextPlanDate
  const quotedAmount = isQuoted ? (isLiveViewSeparate ? planBillingAmount : nextBillingAmount) : undefined
  const liveView = isAnnual || (isQuoted && isLiveViewSeparate) ? 0 : liveViewPrice
  payments.push({
    type: isAnnual ? 'planAnnually' : 'planMonthly',
    date,
    // Without a quote from the server, the price in the catalog applies.
    amount: quotedAmount ?? displayPrice(card) + liveView,
    liveView,
    isDeduction: false,
  })
  return payments
}

/** Returns the date of the plan's first regular charge. Until then, a partial fee covers the time from `feeDate`. */
function firstRegularDateAfter(
  feeDate: Temporal.PlainDate,
  { receipt, card, nextChargeDate }: ScheduleInput,
): Temporal.PlainDate {
  const { nextBillingDate, planBillingDate = nextBillingDate } = receipt
  if (receipt.promoCode !== undefined && planBillingDate && isAfter(planBillingDate, feeDate)) return planBillingDate
  const years = card.duration === 'annual' ? 1 : 0
  let months = receipt.freeMonths || 1 - years
  // The first regular charge comes after the partial fee, so skip billing dates until `feeDate`.
  while (!isAfter(addPeriod(nextChargeDate, { years, months }), feeDate)) months++
  return addPeriod(nextChargeDate, { years, months })
}

/**
 * Lists the upcoming charges by date. Charges on the same date are merged. With an annual plan, live view always
 * stays a separate charge.
 */
export function getScheduledPayments(input: ScheduleInput): readonly PaymentScheduleItem[] {
  const isAnnual = input.card.duration === 'annual'
  const remaining = scheduledPayments(input).sort((a, b) => Temporal.PlainDate.compare(a.date, b.date))
  const items: PaymentScheduleItem[] = []
  for (let payment = remaining.shift(); payment; payment = remaining.shift()) {
    const next = remaining[0]
    const isSplit = isAnnual && (payment.type === 'lv' || next?.type === 'lv')
    const merged = next && !isSplit && payment.date.equals(next.date) ? remaining.shift() : undefined
    const amount = payment.amount + (merged?.amount ?? 0)
    items.push({
      ...payment,
      ...(payment.type === 'lv' && merged?.type === 'partialFee' && { type: merged.type, endDate: merged.endDate }),
      isDeduction: payment.isDeduction && (merged?.isDeduction ?? true),
      amount,
      liveView: payment.liveView + (merged?.liveView ?? 0),
      vat: calculateIncludedVat(amount, input.receipt.vatRate),
    })
  }
  return items
}
