import type { DebtPaymentResult } from '../../domain/plans/unpaid_bills_use_case'
import type { Feedback } from '../../kernel/feedback'
import { formatMoney } from '../../utils/money'
import { paymentTexts as texts } from './payment_texts'

export function showDebtPaymentResult(feedback: Feedback, result: DebtPaymentResult): void {
  // `showMessage` ignores a message that was shown a moment ago. Here, it has to appear again: the user may have paid
  // again and needs the new result.
  feedback.clearMessage()
  const text =
    typeof result === 'string'
      ? texts.repayment[result]
      : texts.amountChanged(result.newAmount === undefined ? undefined : formatMoney(result.newAmount))
  const isPaid = result === 'paid'
  feedback.showMessage(text, { type: isPaid ? 'successful' : 'error', force: true, staysForFullTime: isPaid })
}
