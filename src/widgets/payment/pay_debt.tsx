import { AppLogger } from '../../diagnostics/app_logger'
import { Debts, type RepaymentResult } from '../../domain/plans/debts'
import { Feedback } from '../../kernel/feedback'
import { useInstance } from '../../kernel/page_context'
import { useValue } from '../../kernel/state'
import { useVisits } from '../../kernel/use_visits'
import type { CardModel } from '../../models/plans/card_model'
import { formatMoney } from '../../utils/money'
import { useRetryWhenBack } from '../states/use_retry_when_back'
import { Button } from '../touch/button'
import styles from './pay_debt.module.css'
import { PaymentCard } from './payment_card'
import { paymentTexts as texts } from './payment_texts'

/** What is owed as it is now, also for who comes back from their bank's app, or whose line comes back. */
export function useDebt() {
  const debts = useInstance(Debts)
  const load = () => void debts.load()
  useVisits(load)
  useRetryWhenBack(load)
  return useValue(debts.state)
}

/**
 * Pays what is owed and tells how that ended, also a user who has stopped waiting for the bank. Resolves with whether it is
 * paid; false when the user has stopped waiting.
 */
export function useDebtPayment(): (card?: CardModel) => Promise<boolean> {
  const debts = useInstance(Debts)
  const feedback = useInstance(Feedback)
  const tell = (result: RepaymentResult) => {
    // Somebody who stopped waiting and tapped again may have heard the same just now, on a page that has closed since.
    feedback.forgetMessage()
    feedback.showMessage(texts.repayment[result], { type: result === 'paid' ? 'successful' : 'error', force: true })
  }
  return async card => {
    const payment = debts.pay(card)
    try {
      const result = await feedback.whileLoading(payment, texts.payingBill)
      tell(result)
      return result === 'paid'
    } catch {
      payment.then(tell, error => AppLogger.d(`The payment's result stays unknown: ${error}`))
      return false
    }
  }
}

interface PayDebtProps {
  /** The one that pays. Without it that's the default card. */
  readonly card?: CardModel | undefined
  /** Where the page doesn't show it already. */
  readonly showsCard?: boolean | undefined
  /** Asks for another card and has it pay. */
  readonly onOtherCard: () => void
  readonly onPaid?: () => void
  /** As amounts are written around it. */
  readonly formatAmount?: (amount: number) => string
}

/** One tap pays with the card that is there; a second way leads to another one. */
export function PayDebt({
  card: given,
  showsCard = !given,
  onOtherCard,
  onPaid,
  formatAmount = formatMoney,
}: PayDebtProps) {
  const { data: debt } = useDebt()
  const pay = useDebtPayment()
  if (!debt) return null
  const card = given ?? debt.card
  if (!card) {
    return (
      <div className={styles.ways}>
        <Button look="filled" onClick={onOtherCard}>
          {texts.addCardToPay}
        </Button>
      </div>
    )
  }
  return (
    <div className={styles.ways}>
      {showsCard && <PaymentCard card={card} />}
      <Button look="filled" onClick={() => void pay(card).then(isPaid => isPaid && onPaid?.())} data-testid="payDebt">
        {debt.amount === undefined ? texts.payBill : texts.payAmount(formatAmount(debt.amount))}
      </Button>
      <Button onClick={onOtherCard}>{texts.useOtherCard}</Button>
    </div>
  )
}
