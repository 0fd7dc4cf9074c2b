import { prepareStartupPage, type StartupPrompt } from '../../../domain/home/startup_prompt'
import { Debts } from '../../../domain/plans/debts'
import { unpaidBillRoute } from '../plans_routes'

/** When the app starts, opens the billing page if an unpaid bill has stopped all devices. */
export const startupPrompt: StartupPrompt = {
  place: 'owed',
  find: async get => {
    const debts = get(Debts)
    await debts.load()
    return debts.state.value.data?.stopsAllDevices ? prepareStartupPage(get, unpaidBillRoute, undefined) : undefined
  },
}
