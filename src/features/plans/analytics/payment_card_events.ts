import type { AddPaymentCardAnalyticsStep } from '../../../domain/plans/purchase_reporters'
import type { PaymentCardPurpose } from '../plans_routes'

const eventNames = {
  subscribe: {
    add: {
      asked: 'Subscribe to Plan_Add Credit Card',
      agreed: 'Subscribe to Plan_Add Credit Card_Add',
      declined: 'Subscribe to Plan_Add Credit Card_Cancel',
    },
    replace: {
      asked: 'Subscribe to Plan_Update Method of Payment',
      agreed: 'Subscribe to Plan_Update Payment_Update',
      declined: 'Subscribe to Plan_Update Method of Payment_Cancel',
    },
  },
  others: {
    asked: 'Update Payment Method',
    agreed: 'Update Payment Method_Update',
    declined: 'Update Payment Method_Cancel',
  },
} as const

/**
 * For these actions, analytics only tracks that the app asks for a payment card, not the user's answer or the result.
 */
const actionsWithQuestionOnly: readonly PaymentCardPurpose['action'][] = [
  'profileCameraSubscription',
  'renew',
  'reactivateSuspended',
  'changeSuspendedPlan',
]

/** Names of the analytics events when the user adds or replaces a payment card without buying anything. */
export function getPaymentCardChangeEventNames(
  cardId: string | undefined,
  step: AddPaymentCardAnalyticsStep,
): readonly string[] {
  if (step === 'Back') return ['Billing Info_Add Card_Back']
  const prefix = cardId === undefined ? 'Billing Info_Add Card' : 'Billing Info_Edit Card Details'
  return step === 'Cancel' ? [`${prefix}_Cancel`] : [`${prefix}_Save`, `${prefix}_Save_${step}`]
}

/** Returns the names of the events to track, in order, when a purchase needs a payment card. */
export function getPaymentCardPromptEventNames(
  { action, source }: Pick<PaymentCardPurpose, 'action' | 'source'>,
  cardId: string | undefined,
  step: AddPaymentCardAnalyticsStep,
): readonly string[] {
  if (step !== 'asked' && actionsWithQuestionOnly.includes(action)) return []
  if (action === 'checkCard' && !source) return []
  const isNew = cardId === undefined
  const isUpgrade = action === 'upgrade' || action === 'upgradeFromElsewhere'
  if (isUpgrade && (step === 'agreed' || (step === 'asked' && isNew))) return []
  const actionNames = action === 'subscribe' ? eventNames.subscribe[isNew ? 'add' : 'replace'] : eventNames.others
  if (step === 'asked' || step === 'agreed' || step === 'declined') return [actionNames[step]]
  const isSaved = step === 'Success' || step === 'Failed'
  return [...(isSaved ? [`${actionNames.agreed}_Save`] : []), `${actionNames.agreed}_${step}`]
}
