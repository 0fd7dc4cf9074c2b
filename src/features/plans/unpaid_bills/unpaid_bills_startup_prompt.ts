import { AppLogger } from '../../../diagnostics/app_logger'
import { preloadStartupPromptPage, type StartupPrompt } from '../../../domain/home/startup_prompt'
import { UnpaidBillsUseCase } from '../../../domain/plans/unpaid_bills_use_case'
import { Feedback } from '../../../kernel/feedback'
import { showDebtPaymentResult } from '../../../widgets/payment/show_debt_payment_result'
import { unpaidBillRoute } from '../plans_routes'

/**
 * When the app starts, opens the billing page if an unpaid bill has stopped all devices. If the bill was being paid
 * when the app was closed, also reports the result of that payment.
 */
export const startupPrompt: StartupPrompt = {
  place: 'owed',
  find: async get => {
    const unpaidBills = get(UnpaidBillsUseCase)
    unpaidBills.finishPendingPayment().then(
      result => result && showDebtPaymentResult(get(Feedback), result),
      error => AppLogger.d(`The result of the payment is unknown: ${error}`),
    )
    const { data: debt } = await unpaidBills.debt.load()
    return debt?.stopsAllDevices ? preloadStartupPromptPage(get, unpaidBillRoute, undefined) : undefined
  },
}
