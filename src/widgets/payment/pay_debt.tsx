import { useServerData } from '../../cloud/use_server_data'
import { AppLogger } from '../../diagnostics/app_logger'
import { UnpaidBillsUseCase } from '../../domain/plans/unpaid_bills_use_case'
import { Feedback } from '../../kernel/feedback'
import { useDependency } from '../../kernel/page_context'
import { useObservableValue } from '../../kernel/state'
import { type CardModel, getPaymentCardName } from '../../models/plans/payment_card_model'
import text from '../../theme/text.module.css'
import { formatMoney } from '../../utils/money'
import { ConfirmationDialog } from '../frames/confirmation_dialog'
import { ignoreFirstTaps } from '../states/ignore_first_taps'
import { CommonErrorWidget } from '../states/loadable_view'
import { CenteredLoadingSpinner } from '../states/placeholders_and_shimmering_skeletons'
import { Button } from '../touch/button'
import { Spinner } from '../touch/spinner'
import styles from './pay_debt.module.css'
import { PaymentCardLabel } from './payment_card_label'
import { paymentTexts as texts } from './payment_texts'
import { showDebtPaymentResult } from './show_debt_payment_result'

/** Returns the unpaid amount. It is updated when the user returns to the app, for example from their bank's app. */
export const useUnpaidBills = () => useServerData(useDependency(UnpaidBillsUseCase).debt)

/**
 * Returns a function that pays the unpaid amount and shows the result. Pass the amount that the user has seen: nothing is
 * charged if another one is owed by now.
 */
function useDebtPayment(): (shownAmount: number | undefined, card: CardModel) => Promise<void> {
  const unpaidBills = useDependency(UnpaidBillsUseCase)
  const feedback = useDependency(Feedback)
  return async (shownAmount, card) => {
    const payment = unpaidBills.pay(shownAmount, card)
    try {
      showDebtPaymentResult(feedback, await feedback.whileLoading(payment, texts.payingBill))
    } catch {
      payment.then(
        result => showDebtPaymentResult(feedback, result),
        error => AppLogger.d(`The result of the payment is unknown: ${error}`),
      )
    }
  }
}

/**
 * Returns a function that asks whether to pay the unpaid amount with a new card, and then pays it. The question names the
 * card, because it may not be the one that the user has just entered: the server lists new cards late, and another phone
 * may have added one, too. Pass undefined if the server lists no card yet.
 */
export function useNewCardPayment(): (amount: number | undefined, card: CardModel | undefined) => Promise<void> {
  const feedback = useDependency(Feedback)
  const pay = useDebtPayment()
  return async (amount, card) => {
    if (!card) return showDebtPaymentResult(feedback, 'notPaid')
    const { title, message, action } = texts.payWith
    const amountText = amount === undefined ? undefined : formatMoney(amount)
    const question = { title: title(amountText, getPaymentCardName(card)), message, action }
    if (await feedback.dialog(ConfirmationDialog, question)) await pay(amount, card)
  }
}

/**
 * Like `useNewCardPayment`, but looks up the amount and the card. Call the function after the user has entered a new
 * default card in order to pay.
 */
export function useNewDefaultCardPayment(): () => Promise<void> {
  const unpaidBills = useDependency(UnpaidBillsUseCase)
  const feedback = useDependency(Feedback)
  const payWithNewCard = useNewCardPayment()
  return async () => {
    // Undefined if the user has stopped waiting. The page will show the new card as soon as it's loaded.
    const loaded = await feedback.whileLoading(unpaidBills.debt.reload()).catch(() => undefined)
    if (!loaded) return
    const { status, data: debt } = loaded
    if (status === 'ready' && !debt.isOwed) showDebtPaymentResult(feedback, 'paid')
    else await payWithNewCard(debt?.amount, status === 'ready' ? debt.card : undefined)
  }
}

interface PayDebtButtonsProps {
  /** The card to charge, if it isn't the default card. */
  readonly card?: CardModel | undefined
  /** Whether the payment card is shown above the button. Not needed if the page shows it already. */
  readonly showsCard?: boolean | undefined
  /** Called with the shown amount, to select another card and pay with it. */
  readonly onOtherCard: (shownAmount: number | undefined) => void
  /** Formats amounts like the rest of the page. */
  readonly formatAmount?: (amount: number) => string
}

/**
 * Two buttons: one pays the unpaid amount with the existing card, the other lets the user select another card. If the
 * ways to pay didn't load, there is an error with "Try again" instead.
 */
export function PayDebtButtons({
  card: selectedCard,
  showsCard = !selectedCard,
  onOtherCard,
  formatAmount = formatMoney,
}: PayDebtButtonsProps) {
  const unpaidBills = useDependency(UnpaidBillsUseCase)
  const { data: debt, status } = useUnpaidBills()
  const isPaying = useObservableValue(unpaidBills.isPaying)
  const pay = useDebtPayment()
  if (isPaying) return <DebtPaymentProgress />
  // If nothing was owed at the last successful request, the default card isn't known yet.
  if (!debt || (status !== 'ready' && !debt.isOwed && !selectedCard)) {
    if (status === 'loading') return <CenteredLoadingSpinner />
    return <CommonErrorWidget failed={texts.waysToPayFailed} onRetry={() => void unpaidBills.debt.reload()} />
  }
  const { amount } = debt
  const card = selectedCard ?? debt.card
  if (!card) {
    return (
      <div ref={ignoreFirstTaps} className={styles.ways}>
        <Button look="filled" onClick={() => onOtherCard(amount)}>
          {texts.addCardToPay(amount === undefined ? undefined : formatAmount(amount))}
        </Button>
      </div>
    )
  }
  return (
    // “Try again” or another amount may have been in the same place, and a tap that was meant for it would pay.
    <div key={`${amount} ${card.cardId}`} ref={ignoreFirstTaps} className={styles.ways}>
      {showsCard && <PaymentCardLabel card={card} />}
      <Button look="filled" onClick={() => void pay(amount, card)} data-testid="payDebt">
        {amount === undefined ? texts.payBill : texts.payAmount(formatAmount(amount))}
      </Button>
      <Button onClick={() => onOtherCard(amount)}>{texts.useOtherCard}</Button>
    </div>
  )
}

/** Replaces the buttons while a payment is pending, even if it was sent before the app was started. */
function DebtPaymentProgress() {
  return (
    <div className={styles.paying}>
      <Spinner size={20} isImmediate />
      <div>
        <p className={text.bodyLarge}>{texts.payingBillTitle}</p>
        <p className={text.bodyMedium}>{texts.payingBillAbout}</p>
      </div>
    </div>
  )
}
