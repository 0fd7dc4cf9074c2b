import type { CardStep } from '../../../domain/plans/purchase_reports'
import type { CardNeed } from '../plans_routes'

const names = {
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

/** Actions of which nobody counts more than the question. */
const askedOnly: readonly CardNeed['action'][] = [
  'profileCameraSubscription',
  'renew',
  'reactivateSuspended',
  'changeSuspendedPlan',
]

/** Of a user who looks after their card, and pays nothing with it yet. */
export function ownCardEvents(cardId: string | undefined, step: CardStep): readonly string[] {
  if (step === 'Back') return ['Billing Info_Add Card_Back']
  const way = cardId === undefined ? 'Billing Info_Add Card' : 'Billing Info_Edit Card Details'
  return step === 'Cancel' ? [`${way}_Cancel`] : [`${way}_Save`, `${way}_Save_${step}`]
}

/** What reports call it, in their order. */
export function cardEvents(
  { action, source }: Pick<CardNeed, 'action' | 'source'>,
  cardId: string | undefined,
  step: CardStep,
): readonly string[] {
  if (step !== 'asked' && askedOnly.includes(action)) return []
  if (action === 'checkCard' && !source) return []
  const isNew = cardId === undefined
  if (action === 'upgrade' && (step === 'agreed' || (step === 'asked' && isNew))) return []
  const own = action === 'subscribe' ? names.subscribe[isNew ? 'add' : 'replace'] : names.others
  if (step === 'asked' || step === 'agreed' || step === 'declined') return [own[step]]
  const isSaved = step === 'Success' || step === 'Failed'
  return [...(isSaved ? [`${own.agreed}_Save`] : []), `${own.agreed}_${step}`]
}
