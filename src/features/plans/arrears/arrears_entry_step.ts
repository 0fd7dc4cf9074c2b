import { AppLogger } from '../../../diagnostics/app_logger'
import { type EntryStep, pageOpening } from '../../../domain/home/entry_step'
import { CardsUseCase, defaultCard } from '../../../domain/plans/cards_use_case'
import { billingBannerRoute } from '../plans_routes'

/** A bill that isn't paid stops all devices: it comes before everything else. */
export const entryStep: EntryStep = {
  place: 'owed',
  find: async get => {
    const cards = get(CardsUseCase)
    try {
      const { isCorrect, amountOfArrears: amount } = await cards.checkPaymentStatus()
      if (isCorrect !== false) return undefined
      return await pageOpening(get, billingBannerRoute, { card: defaultCard(await cards.getCards()), amount })
    } catch (error) {
      AppLogger.d(`Failed to get payment status ${error}`)
      return undefined
    }
  },
}
