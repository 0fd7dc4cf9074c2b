import { AppLogger } from '../../../diagnostics/app_logger'
import type { StartupPrompt } from '../../../domain/home/startup_prompt'
import { PurchaseProcessor } from '../../../domain/plans/purchases'
import { showErrorAfterPayment, showPurchaseOutcome } from './purchase_notices'

/**
 * Finds the results of pending purchases when the app starts. Tells the user each result when it is known, without
 * delaying the start.
 */
export const startupPrompt: StartupPrompt = {
  place: 'owed',
  find: async get => {
    const purchases = get(PurchaseProcessor)
    for (const purchase of purchases.pending.value) {
      purchases.waitForOutcome(purchase).then(
        ({ outcome, failedFollowUp }) => {
          void showPurchaseOutcome(get, outcome, purchase)
          if (failedFollowUp) void showErrorAfterPayment(get, failedFollowUp)
        },
        error => AppLogger.d(`The purchase is still pending: ${error}`),
      )
    }
    return undefined
  },
}
