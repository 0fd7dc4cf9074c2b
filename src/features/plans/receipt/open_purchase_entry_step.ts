import { AppLogger } from '../../../diagnostics/app_logger'
import type { EntryStep } from '../../../domain/home/entry_step'
import { Purchases } from '../../../domain/plans/purchases'
import { tellOfLoss, tellOfPurchase } from './tell_of_purchase'

/**
 * Finds the results of pending purchases when the app starts. Shows them when they are known, without delaying the start.
 */
export const entryStep: EntryStep = {
  place: 'owed',
  find: async get => {
    const purchases = get(Purchases)
    for (const purchase of purchases.open.value) {
      purchases.settle(purchase).then(
        ({ outcome, loss }) => {
          void tellOfPurchase(get, outcome, purchase)
          if (loss) void tellOfLoss(get, loss)
        },
        error => AppLogger.d(`The purchase is still pending: ${error}`),
      )
    }
    return undefined
  },
}
