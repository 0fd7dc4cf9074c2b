import { CardCheckError } from '../../../domain/plans/cards_use_case'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { addCardRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/** Asks for a card that can be charged, in the place of the given one. Says whether there is one now. */
export async function askForCard(get: Get, cardId: string | undefined): Promise<boolean> {
  const question = cardId === undefined ? texts.paymentAddCard : texts.paymentUpdateCard
  if (!(await get(Feedback).dialog(QuestionDialog, question))) return false
  return (await get(Router).push(addCardRoute, { cardId })) === 'success'
}

/** Runs a step that needs a card, and once more after the user has added one. Undefined when they didn't. */
export async function withCard<T>(get: Get, step: () => Promise<T>): Promise<T | undefined> {
  for (;;) {
    try {
      return await step()
    } catch (error) {
      if (!(error instanceof CardCheckError)) throw error
      if (!(await askForCard(get, error.cardId))) return undefined
    }
  }
}
