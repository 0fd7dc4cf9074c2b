/*
 * Renders the price overview from a loaded receipt: the plan and its extra lines, today's total,
 * the promo code, the payment card and the later charges. The billing date decides the layout. It
 * comes from the payment card if that request has succeeded, otherwise from the receipt, and with
 * neither the page lists upcoming amounts instead of a dated schedule. The card is read from the
 * bloc's state, so replacing it requests a new date. Refs tie today's row and the schedule to the
 * coach marks that explain them.
 */
import { type Ref, useEffect, useRef, useState } from 'react'
import { AppLogger } from '../../../diagnostics/app_logger'
import { getScheduledPayments, type PaymentScheduleItem } from '../../../domain/plans/payment_schedule'
import type { ReceiptData } from '../../../domain/plans/receipt'
import { SubscriptionsUseCase } from '../../../domain/plans/subscriptions_use_case'
import { useDependency } from '../../../kernel/page_context'
import { useObservableValue } from '../../../kernel/state'
import { calculateIncludedVat } from '../../../models/plans/plan_card'
import text from '../../../theme/text.module.css'
import { formatBillingDate } from '../../../utils/billing_dates'
import { getCurrentPhoneDate } from '../../../utils/calendar_periods'
import { formatMoney } from '../../../utils/money'
import { OnboardingCoachMarks } from '../../../widgets/guidance/onboarding_coach_marks'
import type { SubscriptionReceiptArgumentsModel } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { hasLiveViewAfterPurchase } from './has_live_view_after_purchase'
import styles from './receipt.module.css'
import { PaymentCardRow, PriceNotes, PromoCodeRow, ReceiptRow, UpcomingChargeRows } from './receipt_content'
import { getReceiptLines } from './receipt_lines'
import type { ReceiptPageActionHandler } from './receipt_page_action_handler'
import schedule from './receipt_with_payment_schedule.module.css'
import type { SubscriptionReceiptBloc } from './subscription_receipt_bloc'

interface ReceiptWithPaymentScheduleProps {
  readonly args: SubscriptionReceiptArgumentsModel
  readonly bloc: SubscriptionReceiptBloc
  readonly flow: ReceiptPageActionHandler
  readonly receipt: ReceiptData
}

/** The price overview before paying for a camera's plan, with a schedule of later charges. */
export function ReceiptWithPaymentSchedule({ args, bloc, flow, receipt }: ReceiptWithPaymentScheduleProps) {
  const { card, liveViewCode } = useObservableValue(bloc.state)
  const billingDay = useBillingDay(card?.cardId)
  const { plan, cameras } = args
  const { total, totalVatAmount, vatRate, nextBillingDate } = receipt
  const money = (amount: number) => formatMoney(amount, receipt.currencyCode)
  // `||` is deliberate here: a VAT amount of 0 is treated like a missing one and is calculated
  // from the total and the rate. If that gives 0 as well, the row for today has no VAT note.
  const vat = totalVatAmount || calculateIncludedVat(total, vatRate)
  // The card's own billing day takes precedence. Until it has been loaded, the receipt's date
  // fills in, so the schedule can appear at once and its dates may shift when the card's day
  // arrives.
  const nextChargeDate = billingDay ?? nextBillingDate
  // Last day of the range shown under today's total. It can differ from the next charge, because
  // the plan's own billing date comes first.
  const end = receipt.planBillingDate ?? nextChargeDate
  const lines = getReceiptLines(args, receipt, liveViewCode)
  // The plan's amount moves up beside the plan's name, and the list below leaves out this same
  // object. If there is no such line, the name stands without an amount.
  const planLine = lines.find(({ key }) => key === 'plan')
  const partialFee = useRef<HTMLDivElement>(null)
  const charges = useRef<HTMLElement>(null)
  // A free purchase has no paid period, even if the end date is known. With a total of 0, the row
  // for today shows no date range and gets no coach mark; with a total of 5 and a known end, it
  // gets both.
  const isPartialPeriod = total > 0 && end !== undefined
  // The marks follow the order of the page, from today's row to the schedule. The second one needs
  // no condition, because the marks are rendered together with the schedule that `charges` points
  // to.
  const marks = [
    ...(isPartialPeriod ? [{ control: partialFee, ...texts.coachmarkPaymentProratedFee }] : []),
    { control: charges, ...texts.coachmarkPaymentScheduled },
  ]
  return (
    <>
      <dl className={styles.block} data-testid="subscriptionReceipt_summary">
        <ReceiptRow
          label={plan.displayName}
          sublabel={`${cameras[0]?.name} · ${plan.duration === 'annual' ? texts.byYear : texts.byMonth}`}
        >
          {planLine && money(planLine.amount)}
        </ReceiptRow>
        {lines
          .filter(line => line !== planLine)
          .map(({ key, label, amount }) => (
            <ReceiptRow key={key} label={label}>
              {money(amount)}
            </ReceiptRow>
          ))}
        <ReceiptRow
          label={texts.today}
          rowRef={partialFee}
          sublabel={
            isPartialPeriod ? texts.fromTo(formatBillingDate(getCurrentPhoneDate()), formatBillingDate(end)) : undefined
          }
          isLarge
          amountNote={vat ? texts.vatIncluded(money(vat)) : undefined}
        >
          {money(total)}
        </ReceiptRow>
        {/* Without a date there is no schedule, but the user still has to know the amounts. */}
        {!nextChargeDate && <UpcomingChargeRows receipt={receipt} />}
      </dl>
      <PriceNotes args={args} receipt={receipt} />
      <PromoCodeRow args={args} bloc={bloc} flow={flow} receipt={receipt} />
      <dl className={styles.block}>
        <PaymentCardRow card={card} onChange={() => void flow.changeCard()} />
      </dl>
      {nextChargeDate && (
        <>
          <PaymentSchedule
            place={charges}
            items={getScheduledPayments({
              receipt,
              card: plan,
              includesLiveView: plan.liveView !== undefined && hasLiveViewAfterPurchase(args),
              nextChargeDate,
            })}
            money={money}
          />
          <OnboardingCoachMarks segment="payment" marks={marks} />
        </>
      )}
    </>
  )
}

/** The payment card's next billing date. Undefined while it's loading and after an error. */
function useBillingDay(cardId: string | undefined): Temporal.PlainDate | undefined {
  const subscriptions = useDependency(SubscriptionsUseCase)
  const [day, setDay] = useState<Temporal.PlainDate>()
  useEffect(() => {
    // Belongs to a single run of the effect. If card A is replaced by B while A's request is still
    // open, the late answer for A finds `false` and can't overwrite B's day.
    let isCurrent = true
    if (cardId) {
      // A failure is logged and sets no day. The page doesn't report it, since it can still use
      // the receipt's date or list the amounts without one.
      subscriptions.getNextPaymentDay(cardId).then(
        next => isCurrent && setDay(next),
        error => AppLogger.d(`Failed to fetch billing date: ${error}`),
      )
    }
    // Runs before the effect starts again for another card, and when the page closes.
    return () => {
      isCurrent = false
    }
  }, [subscriptions, cardId])
  return day
}

interface PaymentScheduleProps {
  /**
   * Receives the section element, so that the parent can attach a coach mark to it.
   */
  readonly place: Ref<HTMLElement>
  readonly items: readonly PaymentScheduleItem[]
  /**
   * Passed in by the parent, which has already bound it to the receipt's currency.
   */
  readonly money: (amount: number) => string
}

function PaymentSchedule({ place, items, money }: PaymentScheduleProps) {
  return (
    <section ref={place} className={schedule.schedule} data-testid="subscriptionReceipt_paymentSchedule">
      <h2 className={text.titleMedium}>{texts.paymentScheduled}</h2>
      <ol>
        {items.map(({ type, date, endDate, isDeduction, amount, liveView, vat }) => {
          const day = formatBillingDate(date)
          // A partial fee is labelled with its period instead of a fixed text. If it has no end
          // date, the period ends today, by the phone's date.
          const isPartialFee = type === 'partialFee'
          // The key joins type and date, so two items of the same type must not share a date.
          // Unlike the row for today, an item with a VAT of 0 still gets a VAT note, because here
          // just undefined hides it.
          return (
            <li key={`${type} ${date}`}>
              <span className={text.bodyLarge}>
                {isPartialFee
                  ? texts.fromTo(day, formatBillingDate(endDate ?? getCurrentPhoneDate()))
                  : texts.scheduled[type]}
                <span className={`${styles.second} ${text.bodyMedium}`}>
                  {isDeduction ? texts.chargedOn(day) : texts.startsOn(day)}
                </span>
              </span>
              <span className={text.bodyLarge}>
                {money(amount)}
                {type !== 'lv' && liveView > 0 && (
                  <span className={`${styles.second} ${text.bodySmall}`}>
                    {texts.liveViewIncluded(money(liveView))}
                  </span>
                )}
                {vat !== undefined && (
                  <span className={`${styles.second} ${text.bodySmall}`}>{texts.vatIncluded(money(vat))}</span>
                )}
              </span>
            </li>
          )
        })}
      </ol>
    </section>
  )
}
