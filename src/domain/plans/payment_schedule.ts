import type { PlanCardModel } from '../../models/plans/plan_card'
import { displayPrice, includedVat } from '../../models/plans/plan_card'
import type { ReceiptData } from './receipt'

// What a new plan will charge, and when: for those who want to see more than the next amount.

interface ScheduledPayment {
  /** `partialFee` is the part of a period up to the next regular charge. */
  readonly type: 'planMonthly' | 'planAnnually' | 'lv' | 'partialFee'
  readonly date: Temporal.PlainDate
  /** Of what a partial fee is for. */
  readonly endDate?: Temporal.PlainDate | undefined
  readonly amount: number
  /** Taken once on that day; without it something regular begins. */
  readonly isDeduction: boolean
}

export interface PaymentScheduleItem extends ScheduledPayment {
  /** What of the amount is VAT. */
  readonly vat: number | undefined
}

interface ScheduleQuestion {
  readonly receipt: ReceiptData
  readonly card: PlanCardModel
  readonly includesLiveView: boolean
  /** When the user's card is charged regularly. */
  readonly startDate: Temporal.PlainDate
}

/** A day that a month doesn't have is one of the next month, as the cloud reckons it. */
const later = (day: Temporal.PlainDate, span: { years?: number; months?: number }) =>
  day
    .with({ day: 1 })
    .add(span)
    .add({ days: day.day - 1 })

const isAfter = (one: Temporal.PlainDate, other: Temporal.PlainDate) => Temporal.PlainDate.compare(one, other) > 0

function scheduledPayments(question: ScheduleQuestion): ScheduledPayment[] {
  const { receipt, card, includesLiveView, startDate } = question
  const { promoCode, scheduledFee = 0, scheduledFeeDate, nextBillingDate, nextBillingAmount } = receipt
  const { planBillingDate = nextBillingDate, planBillingAmount = nextBillingAmount } = receipt
  const isAnnual = card.duration === 'annual'
  const hasPromotionDates = promoCode !== undefined && scheduledFeeDate !== undefined
  const liveViewDay = receipt.featureNextTransactionDate ?? startDate
  const liveViewPrice = includesLiveView ? (receipt.liveViewPrice ?? 0) : 0
  const nextPlanDate = scheduledFeeDate && planDayAfter(scheduledFeeDate, question)
  const date = nextPlanDate ?? planBillingDate ?? (isAnnual ? later(startDate, { years: 1 }) : startDate)
  // By the month both are one charge, unless each has a day of its own.
  const isApart = includesLiveView && (nextPlanDate ? isAfter(date, liveViewDay) : !liveViewDay.equals(date))

  const payments: ScheduledPayment[] = []
  if (includesLiveView && (isAnnual || isApart)) {
    const isWithFee = !isAnnual && scheduledFeeDate?.equals(liveViewDay) === true
    payments.push({
      type: 'lv',
      date: liveViewDay,
      amount: liveViewPrice,
      isDeduction: hasPromotionDates || isWithFee,
    })
  }
  if (scheduledFeeDate) {
    // Live view that has begun before is due again on that day.
    const isWithLiveView = !isAnnual && isAfter(scheduledFeeDate, liveViewDay)
    const amount = scheduledFee + (isWithLiveView ? liveViewPrice : 0)
    payments.push({ type: 'partialFee', date: scheduledFeeDate, endDate: nextPlanDate, amount, isDeduction: true })
  }
  const regular = displayPrice(card) + (isAnnual ? 0 : liveViewPrice)
  const told = isApart ? planBillingAmount : nextBillingAmount
  payments.push({
    type: isAnnual ? 'planAnnually' : 'planMonthly',
    date,
    amount: isAnnual || nextPlanDate ? regular : (told ?? 0),
    isDeduction: false,
  })
  return payments
}

/** When the plan is charged regularly, once the first part of it is paid. */
function planDayAfter(fee: Temporal.PlainDate, { receipt, card, startDate }: ScheduleQuestion): Temporal.PlainDate {
  const { nextBillingDate, planBillingDate = nextBillingDate } = receipt
  if (receipt.promoCode !== undefined && planBillingDate && isAfter(planBillingDate, fee)) return planBillingDate
  const years = card.duration === 'annual' ? 1 : 0
  let months = receipt.freeMonths || 1 - years
  // The card's usual day may come long before a plan that begins late.
  while (!isAfter(later(startDate, { years, months }), fee)) months++
  return later(startDate, { years, months })
}

/** Sorted by their days. What is charged together on one day is one line, but for a year's plan beside live view. */
export function paymentScheduleItems(question: ScheduleQuestion): readonly PaymentScheduleItem[] {
  const isAnnual = question.card.duration === 'annual'
  const rest = scheduledPayments(question).sort((a, b) => Temporal.PlainDate.compare(a.date, b.date))
  const items: PaymentScheduleItem[] = []
  for (let payment = rest.shift(); payment; payment = rest.shift()) {
    const next = rest[0]
    const isSplit = isAnnual && (payment.type === 'lv' || next?.type === 'lv')
    const merged = next && !isSplit && payment.date.equals(next.date) ? rest.shift() : undefined
    const amount = payment.amount + (merged?.amount ?? 0)
    items.push({
      ...payment,
      ...(payment.type === 'lv' && merged?.type === 'partialFee' && { type: merged.type, endDate: merged.endDate }),
      isDeduction: payment.isDeduction && (merged?.isDeduction ?? true),
      amount,
      vat: includedVat(amount, question.receipt.vatRate),
    })
  }
  return items
}
