import { type EntryStep, pageOpening } from '../../../domain/home/entry_step'
import { Debts } from '../../../domain/plans/debts'
import { billingBannerRoute } from '../plans_routes'

/** A bill that isn't paid stops all devices: it comes before everything else. */
export const entryStep: EntryStep = {
  place: 'owed',
  find: async get => {
    const debts = get(Debts)
    await debts.load()
    return debts.state.value.data?.isForAll ? pageOpening(get, billingBannerRoute, undefined) : undefined
  },
}
