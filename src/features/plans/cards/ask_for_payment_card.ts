import { Gatekeeper } from '../../../diagnostics/feature_flags/gatekeeper'
import { CardCheckError } from '../../../domain/plans/payment_cards_use_case'
import { Feedback } from '../../../kernel/feedback'
import { Router } from '../../../kernel/router'
import type { DependencyGetter } from '../../../kernel/scope'
import { ConfirmationDialog } from '../../../widgets/frames/confirmation_dialog'
import { PlanAnalytics } from '../analytics/plan_analytics'
import { type PaymentCardPurpose, paymentCardFormRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'
import { AddPaymentCardPromptDialog } from './add_payment_card_prompt_dialog'

/** Asks the user to add a payment card, or to replace the given one. Resolves to whether they did. */
export async function askForPaymentCard(
  get: DependencyGetter,
  purpose: PaymentCardPurpose,
  cardId: string | undefined,
): Promise<boolean> {
  const analytics = get(PlanAnalytics)
  analytics.trackCard(purpose, cardId, 'asked')
  const question = cardId === undefined ? texts.paymentAddCard : texts.paymentUpdateCard
  const Dialog = get(Gatekeeper).isOn('newOnboardingFlow') ? AddPaymentCardPromptDialog : ConfirmationDialog
  const hasAgreed = await get(Feedback).dialog(Dialog, question)
  analytics.trackCard(purpose, cardId, hasAgreed ? 'agreed' : 'declined')
  return hasAgreed === true && (await get(Router).push(paymentCardFormRoute, { cardId, purpose })) === 'success'
}

/**
 * Runs a step that needs a valid payment card. If there is none, asks the user for a card and runs the step again.
 * Resolves to undefined if the user declines.
 */
export async function runActionRequiringPaymentCard<T>(
  get: DependencyGetter,
  purpose: PaymentCardPurpose,
  step: () => Promise<T>,
): Promise<T | undefined> {
  for (;;) {
    try {
      return await step()
    } catch (error) {
      if (!(error instanceof CardCheckError)) throw error
      if (!(await askForPaymentCard(get, purpose, error.cardId))) return undefined
    }
  }
}
