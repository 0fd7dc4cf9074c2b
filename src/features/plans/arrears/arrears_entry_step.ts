import { type EntryStep, prepareEntryPage } from '../../../domain/home/entry_step'
import { Debts } from '../../../domain/plans/debts'
import { unpaidBillRoute } from '../plans_routes'

/** When the app starts, opens the billing page if an unpaid bill has stopped all devices. */
export const entryStep: EntryStep = {
  place: 'owed',
  find: async get => {
    const debts = get(Debts)
    await debts.load()
    return debts.state.value.data?.stopsAllDevices ? prepareEntryPage(get, unpaidBillRoute, undefined) : undefined
  },
}
