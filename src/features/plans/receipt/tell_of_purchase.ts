import type { Outcome } from '../../../domain/plans/purchases'
import { ContactInfo } from '../../../domain/session/contact_info'
import { Feedback } from '../../../kernel/feedback'
import type { Get } from '../../../kernel/scope'
import { NoticeDialog } from '../../../widgets/frames/question_dialog'
import { plansTexts as texts } from '../plans_texts'

/** The user is elsewhere by now. */
export function tellOfPurchase(get: Get, outcome: Outcome, name: string): void {
  const feedback = get(Feedback)
  if (outcome === 'paidMore') void tellOfDouble(get)
  else if (outcome === 'paid') feedback.showMessage(texts.paidLater(name), { type: 'successful' })
  else if (outcome === 'untraceable') feedback.showMessage(texts.untraceable(name), { type: 'error', force: true })
  else feedback.showMessage(texts.notPaidLater(name), { type: 'error', force: true })
}

/** Money is at stake: it stays until it has been read. */
export async function tellOfDouble(get: Get): Promise<void> {
  const { title, message } = texts.paidMore
  await get(Feedback).dialog(NoticeDialog, { title, message: message(ContactInfo.email) }, { closesOnTapBeside: false })
}
