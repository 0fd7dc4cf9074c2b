import { changePaymentCardForCameraPlan } from '../../../cloud/api_calls/plan_changes'
import { DevicePlansStore } from '../../../domain/plans/device_plans'
import { CardsUseCase } from '../../../domain/plans/payment_cards_use_case'
import { Feedback } from '../../../kernel/feedback'
import { useDependency, useRouter } from '../../../kernel/page_context'
import type { AppCameraModel } from '../../../models/camera/app_camera_model'
import type { CameraPlanModel } from '../../../models/camera/camera_plan_model'
import type { CardModel } from '../../../models/plans/payment_card_model'
import { useNewCardPayment } from '../../../widgets/payment/pay_debt'
import { paymentCardFormRoute } from '../plans_routes'
import { plansTexts as texts } from '../plans_texts'

/**
 * Returns a function that lets the user replace the payment card of a device's plan. If the plan is unpaid, it also
 * offers to pay the shown amount with the new card.
 */
export function useChangePaymentCard(camera: AppCameraModel, { cameraPlan }: CameraPlanModel) {
  const router = useRouter()
  const cards = useDependency(CardsUseCase)
  const payWithNewCard = useNewCardPayment()
  const plans = useDependency(DevicePlansStore)
  const feedback = useDependency(Feedback)
  const isUnpaid = cameraPlan?.status === 'activeNotPaid'

  /** Assigns the newly saved card to the plan. Resolves to this card. */
  const assignNewCard = async (
    card: CardModel | undefined,
    previousCards: Promise<readonly CardModel[] | undefined>,
  ) => {
    const [previous, current] = await Promise.all([previousCards, cards.getCards()])
    // A card that the user has just entered has a new ID. If the user has only changed the number of the old card,
    // the ID stays the same, and `added` is undefined.
    const added = previous && current.find(each => !previous.some(({ cardId }) => cardId === each.cardId))
    const changed = current.find(({ cardId }) => cardId === card?.cardId)
    const newest = added ?? (changed ? undefined : current[0])
    await plans.change(camera.id, ...(newest ? [changePaymentCardForCameraPlan(camera.id, newest.cardId)] : []))
    return newest ?? changed
  }
  return async (card: CardModel | undefined, shownAmount?: number): Promise<void> => {
    const previousCards = cards.getCards().catch(() => undefined)
    if (
      (await router.push(paymentCardFormRoute, { cardId: card?.cardId, purpose: { action: 'update', camera } })) !==
      'success'
    )
      return
    const assigned = assignNewCard(card, previousCards)
    const messages = { done: texts.cardChanged, failed: texts.cardNotChanged }
    const isAssigned = await feedback.change(assigned, messages, { showsSuccess: !isUnpaid })
    // The device doesn't work until its bill is paid, so offer to pay the bill with the new card immediately.
    if (isAssigned && isUnpaid) await payWithNewCard(shownAmount, await assigned)
  }
}
