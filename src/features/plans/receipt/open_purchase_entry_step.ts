import { AppLogger } from '../../../diagnostics/app_logger'
import type { EntryStep } from '../../../domain/home/entry_step'
import { Purchases } from '../../../domain/plans/purchases'
import { tellOfLoss, tellOfPurchase } from './tell_of_purchase'

/** Finds out what became of a payment that the app was closed in. It tells when it knows, and keeps nobody waiting. */
export const entryStep: EntryStep = {
  place: 'owed',
  find: async get => {
    const purchases = get(Purchases)
    for (const open of purchases.open.value) {
      purchases.settle(open).then(
        ({ outcome, loss }) => {
          void tellOfPurchase(get, outcome, open)
          if (loss) void tellOfLoss(get, loss)
        },
        error => AppLogger.d(`The purchase stays open: ${error}`),
      )
    }
    return undefined
  },
}
