import { CloudProvider } from '../../cloud/cloud_provider'
import { checkPaymentStatus, getCards, repayArrears } from '../../cloud/operations/payment_cards'
import { AppLogger } from '../../diagnostics/app_logger'
import { inHome } from '../../kernel/scope'
import type { CameraPlanModel } from '../../models/camera/camera_plan_model'
import type { CardModel } from '../../models/plans/card_model'
import type { PaymentStatusModel } from '../../models/plans/payment_models'

/** The card that pays has to be added first, or to be replaced when there is an id. */
export class CardCheckError extends Error {
  override readonly name = 'CardCheckError'

  constructor(readonly cardId: string | undefined) {
    super(cardId === undefined ? 'There is no payment card' : 'The payment card is about to expire')
  }
}

/** The user's payment cards. They live in the cloud and may change on another phone: each question asks anew. */
export class CardsUseCase {
  static readonly provided = inHome(get => new CardsUseCase(get(CloudProvider)))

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

  /** Charges everything that is owed. Send it only through `Debts`, which makes sure that it happens once. */
  repayArrears({ cardId }: CardModel): Promise<void> {
    return this.cloud.send(repayArrears(cardId))
  }

  /** Which card pays for a device: its plan's own, unless that is about to expire, else the user's first. */
  async resolvePaymentCard(plan: CameraPlanModel | undefined): Promise<CardModel> {
    const own = plan?.cameraPlan?.cardInfo
    if (own && !own.isNearlyExpired) return own
    const [first] = await this.getCards()
    if (!first || first.isNearlyExpired) throw new CardCheckError(first?.cardId)
    return first
  }
}

/** The one that debts and the next bill go to. */
export const defaultCard = (cards: readonly CardModel[]): CardModel | undefined =>
  cards.find(({ isDefault }) => isDefault) ?? cards[0]
