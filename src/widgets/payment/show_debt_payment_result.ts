import type { DebtPaymentResult } from '../../domain/plans/unpaid_bills_use_case'
import type { Feedback } from '../../kernel/feedback'
import { paymentTexts as texts } from './payment_texts'

export function showDebtPaymentResult(feedback: Feedback, result: DebtPaymentResult): void {
  // `showMessage` ignores a message that was shown a moment ago. Here, it has to appear again: the user may have paid
  // again and needs the new result.
  feedback.clearMessage()
  feedback.showMessage(texts.repayment[result], { type: result === 'paid' ? 'successful' : 'error', force: true })
}
