import { Gatekeeper } from '../../../diagnostics/gatekeeper'
import { CardCheckError } from '../../../domain/plans/cards_use_case'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { Get } from '../../../kernel/scope'
import { QuestionDialog } from '../../../widgets/frames/question_dialog'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { addCardRoute, type CardNeed } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { GlassCardDialog } from './glass_card_dialog'

/** Asks the user to add a payment card, or to replace the given one. Resolves to whether they did. */
export async function askForCard(get: Get, need: CardNeed, cardId: string | undefined): Promise<boolean> {
  const analytics = get(PlanAnalytics)
  analytics.trackCard(need, cardId, 'asked')
  const question = cardId === undefined ? texts.paymentAddCard : texts.paymentUpdateCard
  const Dialog = get(Gatekeeper).isOn('newOnboardingFlow') ? GlassCardDialog : QuestionDialog
  const hasAgreed = await get(Feedback).dialog(Dialog, question)
  analytics.trackCard(need, cardId, hasAgreed ? 'agreed' : 'declined')
  return hasAgreed === true && (await get(Router).push(addCardRoute, { cardId, need })) === 'success'
}

/**
 * Runs a step that needs a valid payment card. If there is none, asks the user for one and runs the step again. Undefined
 * if they decline.
 */
export async function withCard<T>(get: Get, need: CardNeed, step: () => Promise<T>): Promise<T | undefined> {
  for (;;) {
    try {
      return await step()
    } catch (error) {
      if (!(error instanceof CardCheckError)) throw error
      if (!(await askForCard(get, need, error.cardId))) return undefined
    }
  }
}
