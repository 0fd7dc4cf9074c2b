import type { CardNeed } from '../plans_routes'

/** From the question whether to add a card to what the form has made of it. */
export type CardMoment = 'asked' | 'agreed' | 'declined' | 'Back' | 'Cancel' | 'Success' | 'Failed'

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
const askedOnly: readonly CardNeed['action'][] = ['profileCameraSubscription', 'renew', 'reactivateSuspended']

/** What reports call it, in their order. */
export function cardEvents(
  { action }: Pick<CardNeed, 'action'>,
  cardId: string | undefined,
  moment: CardMoment,
): readonly string[] {
  if (moment !== 'asked' && askedOnly.includes(action)) return []
  const isNew = cardId === undefined
  if (action === 'upgrade' && (moment === 'agreed' || (moment === 'asked' && isNew))) return []
  const own = action === 'subscribe' ? names.subscribe[isNew ? 'add' : 'replace'] : names.others
  if (moment === 'asked' || moment === 'agreed' || moment === 'declined') return [own[moment]]
  const isSaved = moment === 'Success' || moment === 'Failed'
  return [...(isSaved ? [`${own.agreed}_Save`] : []), `${own.agreed}_${moment}`]
}
