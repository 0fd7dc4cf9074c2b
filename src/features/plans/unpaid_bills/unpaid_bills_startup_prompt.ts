import { preloadStartupPromptPage, type StartupPrompt } from '../../../domain/home/startup_prompt'
import { UnpaidBillsUseCase } from '../../../domain/plans/unpaid_bills_use_case'
import { unpaidBillRoute } from '../plans_routes'

/** When the app starts, opens the billing page if an unpaid bill has stopped all devices. */
export const startupPrompt: StartupPrompt = {
  place: 'owed',
  find: async get => {
    const debts = get(UnpaidBillsUseCase)
    await debts.load()
    return debts.state.value.data?.stopsAllDevices
      ? preloadStartupPromptPage(get, unpaidBillRoute, undefined)
      : undefined
  },
}
