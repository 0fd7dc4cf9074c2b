import { checkPaymentStatus, getCards, repayArrears } from '../../cloud/api_calls/payment_cards'
import { CloudProvider } from '../../cloud/cloud_provider'
import { AppLogger } from '../../diagnostics/app_logger'
import { provideWhileSignedIn } from '../../kernel/scope'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import type { CardModel } from '../../models/plans/payment_card_model'
import type { PaymentStatusModel } from '../../models/plans/payment_models'

/**
 * Thrown if no card can be charged. If there is a `cardId`, that card is about to expire and must be replaced.
 * Otherwise the user has no card and must add one.
 */
export class CardCheckError extends Error {
  override readonly name = 'CardCheckError'

  constructor(readonly cardId: string | undefined) {
    super(cardId === undefined ? 'There is no payment card' : 'The payment card is about to expire')
  }
}

/** Loads the user's payment cards. They aren't cached, since they may change on another phone. */
export class CardsUseCase {
  static readonly provided = provideWhileSignedIn(get => new CardsUseCase(get(CloudProvider)))

  constructor(private readonly cloud: Pick<CloudProvider, 'send'>) {}

  getCards(signal?: AbortSignal): Promise<readonly CardModel[]> {
    return this.cloud.send(getCards(), { signal })
  }

  async checkPaymentStatus(signal?: AbortSignal): Promise<PaymentStatusModel> {
    try {
      return await this.cloud.send(checkPaymentStatus(), { signal })
    } catch (error) {
      if (!signal?.aborted) AppLogger.d(`Failed to get payment status ${error}`)
      throw error
    }
  }

  /** Charges the whole debt. Only call this through `UnpaidBillsUseCase`, which prevents double payments. */
  repayArrears({ cardId }: CardModel): Promise<void> {
    return this.cloud.send(repayArrears(cardId))
  }

  /**
   * Returns the card of the device's plan. If there is none or it's about to expire, returns the user's first card.
   * Rejects with a `CardCheckError` if that card is missing or about to expire, too.
   */
  async resolvePaymentCard(plan: CameraPlanModel | undefined): Promise<CardModel> {
    const planCard = plan?.cameraPlan?.cardInfo
    if (planCard && !planCard.isNearlyExpired) return planCard
    const [first] = await this.getCards()
    if (!first || first.isNearlyExpired) throw new CardCheckError(first?.cardId)
    return first
  }
}

/** The card that is charged for unpaid bills and for the next one. */
export const getDefaultPaymentCard = (cards: readonly CardModel[]): CardModel | undefined =>
  cards.find(({ isDefault }) => isDefault) ?? cards[0]
